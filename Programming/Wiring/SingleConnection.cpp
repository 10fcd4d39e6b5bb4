#include "Programming/Wiring/SingleConnection.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/Localizers.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"

QPointF SingleConnection::locationInElement() const
{
    return {row_->x, row_->y.value_or(isInput() ? 6 : 34)};
}

QPointF SingleConnection::locationInWorkspace() const
{
    return element_.locationInWorkspace() + locationInElement();
}

QRectF SingleConnection::boundsInElement() const
{
    const QSizeF icon(type() == ConnectionType::Binary ? 32 : 38, 12);
    return {locationInElement() - QPointF(icon.width() / 2, icon.height() / 2), icon};
}

QRectF SingleConnection::boundsInWorkspace() const
{
    return boundsInElement().translated(element_.locationInWorkspace());
}

QString SingleConnection::toolTip() const
{
    static constexpr KnownText inputs[] = {"ON/OFF Input Connection", "Number Input Connection"};
    static constexpr KnownText outputs[] = {"ON/OFF Output Connection", "Number Output Connection"};
    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    QStringList parts;
    if (prefs.toolTipConnectionType) {
        if (row_->typeToolTip)
            parts << localized(row_->typeToolTip);
        else if (type() != ConnectionType::Math)
            parts << localized((isInput() ? inputs : outputs)[int(type())]);
    }
    if (prefs.toolTipConnectionUsage && row_->usageToolTip)
        parts << localized(row_->usageToolTip);
    return parts.join("\n\n");
}

bool SingleConnection::advanceFade()
{
    if (fadeProgress_ < fadeSteps)
        ++fadeProgress_;
    return fadeProgress_ == fadeSteps;
}

void SingleConnection::show(bool withFade)
{
    auto *page = static_cast<ElementPage *>(element_.container());
    if (!page || !page->workspace())
        return;
    if (withFade && page->addConnectionToDisplayList(*this))
        fadeProgress_ = 0;
    page->workspace()->connectionChanged(*this);
}

bool InputConnection::colocatedWithOutputConnection() const
{
    if (!outputConnection_)
        return false;
    const QPointF distance = outputConnection_->locationInWorkspace() - locationInWorkspace();
    return distance.x() == 0 && distance.y() == 0;
}

void InputConnection::changeOutputConnectionTo(OutputConnection *output, bool withElementNotification)
{
    outputConnection_ = output;
    if (withElementNotification)
        element().connectionsUpdated();
    take(output ? output->carriedValue() : 0);
    if (Workspace::shownPages)
        show(false);
}

void OutputConnection::showAll(bool withFade)
{
    show(withFade);
    for (InputConnection *input : inputConnections_)
        input->show(withFade);
}
