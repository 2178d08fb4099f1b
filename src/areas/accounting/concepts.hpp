// Automatic entries name no accounts. They name what happened, and the accounting map says where that is posted.
#pragma once

#include "base/record.hpp"

namespace orvane {

ENUM(Concept, caja, bancos, clientes, iva_credito, mercaderias, importaciones, proveedores, acreedores, iva_debito,
     rem_por_pagar, retenciones, capital, aportes, ventas, sobrantes, costo_ventas, mermas, remuneraciones,
     compras_otros, otros_gastos)

struct AccountingConcept {
    Concept key;
    string default_code, label;
    RECORD(key, default_code, label)
};

extern const vector<AccountingConcept> accounting_concepts;
extern const map<string, string> expense_group_defaults;  // any other group goes where otros_gastos does

}  // namespace orvane
