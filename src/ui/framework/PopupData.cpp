/*
 * Opens the confirm popup in its one-button form, whatever the caller had set.
 */
#include "ui/framework/PopupData.h"

#include "ui/framework/VorlaScreenManager.h"

void ShowMessage(UIConfirmPopupData data) {
    data.m_isOneButton = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, std::move(data));
}
