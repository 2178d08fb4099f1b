#include "areas/payroll/payroll.hpp"
#include "base/date.hpp"
#include "base/month.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

struct WorkerRow : Worker {
    string terms_json;
    RECORD(id, rut, name, is_owner, position, start_date, end_date, active, terms_json)
};

const string select_workers =
    "SELECT id, rut, name, is_owner, position, start_date, end_date, active, terms_json FROM workers ";

Worker worker_from_row(WorkerRow row) {
    row.terms = stored_or_default<Terms>(row.terms_json);
    return row;
}

}  // namespace

vector<Worker> list_workers(const View& view) {
    vector<Worker> workers;
    for (auto& row :
         view.rows<WorkerRow>(select_workers + "ORDER BY active DESC, is_owner DESC, name COLLATE spanish, id"))
        workers.push_back(worker_from_row(row));
    return workers;
}

Worker worker_by_id(const View& view, int64_t id) {
    return worker_from_row(found(view.row<WorkerRow>(select_workers + "WHERE id = ?1", id), "esa persona"));
}

Worker save_worker(Change& change, optional<int64_t> id, const WorkerInput& input) {
    string name = require_name(input.name), rut = require_rut("RUT", input.rut).text();
    string start_date = require_date("La fecha de ingreso", input.start_date);
    auto end_date = optional_date("La fecha de término", optional_text(input.end_date, 10, "la fecha de término"));
    if (end_date && *end_date < start_date) refuse("la fecha de término no puede ser anterior a la de ingreso");
    auto position = optional_text(input.position, 80, "el cargo");
    Terms terms = checked_terms(input.terms, input.is_owner);
    if (auto other = change.row<string>("SELECT name FROM workers WHERE rut = ?1 AND id IS NOT ?2", rut, id))
        refuse("ya existe una persona con el RUT {} ({})", rut, *other);
    if (id) worker_by_id(change, *id);

    auto saved = change.value<int64_t>(
        "INSERT INTO workers (id, rut, name, is_owner, position, start_date, end_date, terms_json, active,"
        " created_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?10)"
        " ON CONFLICT (id) DO UPDATE SET rut = ?2, name = ?3, is_owner = ?4, position = ?5, start_date = ?6,"
        " end_date = ?7, terms_json = ?8, active = ?9, updated_at = ?10 RETURNING id",
        id, rut, name, input.is_owner, position, start_date, end_date, to_json(terms), input.active, change.now);
    change.note(
        id ? "remuneraciones.persona.editar" : "remuneraciones.persona.crear", "trabajador", std::to_string(saved),
        id ? "Actualizó los datos de " + name : "Agregó a " + name + (input.is_owner ? " (sueldo empresarial)" : ""));
    return worker_by_id(change, saved);
}

int64_t days_in_service(const Worker& worker, const string& period) {
    auto [first, last] = period_bounds(period);
    string from = std::max(first, worker.start_date), to = std::min(last, worker.end_date.value_or(last));
    if (from > to) return 0;
    return from == first && to == last ? 30 : days_between(from, to) + 1;
}

}  // namespace orvane
