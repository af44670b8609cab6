#include "SceneVertex"
void main() { Stand(aPlace, aNormal); }
