import { expect, test } from "vitest";
import { ACTION_LABELS, actionsCalled } from "./actions";

test("the activity log has words for every action that the back end records", () => {
  const sources = import.meta.glob<string>("../../../../src/areas/**/*.cpp", {
    eager: true,
    query: "?raw",
    import: "default",
  });
  const actions = Object.values(sources)
    .flatMap(source => [...source.matchAll(/(?:\.(?:note|audit)\(|note_export\(company, )([^,]*),/g)])
    .flatMap(([, first]) => [...first!.matchAll(/"(\w+\.[\w.]+)"/g)].map(([, action]) => action!));
  expect(actions).toContain("inventario.ajuste");
  expect(actions.filter(action => !ACTION_LABELS[action])).toEqual([]);
});

test("and finds an action as it reads", () => {
  expect(actionsCalled(" anulo una VENTA")).toEqual(["venta.anular"]);
  for (const other of ["VEN-000012", "Ada"]) expect(actionsCalled(other)).toEqual([]); // not "documentada"
});
