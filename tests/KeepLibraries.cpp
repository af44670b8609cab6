// Linked into the test programs of the sanitizer build only. Graphics drivers
// are unloaded before the program ends, and the leak check then takes what they
// still hold for lost and can't name the library. So nothing is unloaded.
extern "C" int dlclose(void*) { return 0; }
