// The words of foreign trade, and what users read for them. The page gets the same tables.
#pragma once

#include "base/record.hpp"

namespace orvane {

// In the order of an import's life. Those before `recibida` are set by hand.
ENUM(ImportStage, cotizacion, ordenada, pagada, produccion, lista_despacho, embarcada, en_transito, arribada,
     internacion, transporte_local, recibida, cerrada, anulada)

ENUM(ImportCostKind, flete, seguro, derechos, iva_importacion, agente_aduana, gastos_portuarios, almacenaje,
     transporte_interno, gastos_bancarios, otros)

ENUM(AllocationBasis, valor, peso, volumen, unidades)

ENUM(TransportMode, maritimo, aereo, terrestre, courier, multimodal)

struct ImportStageTerm {
    ImportStage stage;
    string label, description;
    optional<string> date = {};  // the import's date that reaching the stage fills in
    RECORD(stage, label, description, date)
};

struct ImportCostTerm {
    ImportCostKind kind;
    string label, with_article;
    optional<string> hint = {};
    RECORD(kind, label, with_article, hint)
};

// One row for each value, in the enumeration's order.
const vector<ImportStageTerm>& import_stages();
const vector<ImportCostTerm>& import_cost_kinds();

inline const string& import_stage_label(ImportStage stage) { return import_stages()[size_t(stage)].label; }
inline const string& import_cost_label(ImportCostKind kind) { return import_cost_kinds()[size_t(kind)].label; }

}  // namespace orvane
