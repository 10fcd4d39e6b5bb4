#pragma once

#include <QVariant>

#include <memory>

class CorvaneElement;

/// Every type of block with its points and its settings, from the tables of the classes.
QString blockTypesText();

/// The block, page or group that the program would make of the dictionary. Throws a ScenarioError where it
/// would make none, or would pass over a key.
std::shared_ptr<CorvaneElement> checkedElement(const QVariantMap &dictionary);
