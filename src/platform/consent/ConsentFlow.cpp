#include "platform/consent/ConsentFlow.h"

COMPONENT(ConsentFlow)

void ConsentFlow::OnStart() {
    m_main->SetParent(nullptr);  // it outlives the scene, which only top-level objects can
    m_main->SetActive(true);
}
