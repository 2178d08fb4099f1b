import { test } from "node:test";
import { newHome } from "./desktop.mjs";
import { withoutWindow } from "./shop.mjs";
import { createBusiness, Window } from "./window.mjs";

test("a product bought in dollars gets its real cost, its price and its opening stock, and is changed", async () => {
  const window = await Window.open(newHome());
  await createBusiness(window, "Ferretería Ñuñoa");
  await window.click("Productos y servicios");
  await window.click("Nuevo producto");
  await window.type("Nombre", "Taladro percutor 18V");
  await window.type("Precio de venta", "50.000");
  await window.choose("Agregar categoría", "Mercadería para reventa");
  await window.click("Costo avanzado");
  await window.choose("Moneda de compra", "USD · Dólar estadounidense");
  await window.type("Valor de compra", "250,50");
  await window.shows("Falta el tipo de cambio de USD: la compra no se sumó.");
  await window.type("Tipo de cambio", "951,34");
  await window.type("Mano de obra", "5.000");
  await window.type("Unidades de este lote", "10");
  await window.shows("Ganas $25.669 por unidad, sin IVA.");
  await window.picture("producto-costo");
  await window.type("Stock inicial", "diez");
  await window.click("Guardar");
  await window.shows("Stock inicial (opcional): Escribe solo números (ej. 12 o 2,5).");
  await window.type("Stock inicial", "10");
  await window.click("Guardar");
  await window.shows("$24.331");
  await window.shows("10 un");
  await window.picture("productos");

  await window.click("Taladro percutor 18V");
  await window.click("Editar producto");
  await window.click("Quitar Mercadería para reventa");
  await window.press("Escape");
  await window.click("Salir sin guardar");
  await window.click("Editar producto");
  await window.type("Stock mínimo", "12");
  await window.click("Guardar cambios");
  await window.shows("12 un");
  await window.press("Escape");
  await window.click("Poco stock");
  await window.shows("Taladro percutor 18V");
  await window.close();
});

/** A business that `calls` filled before the window opens; there it needs its recovery key. */
function fill(home, sql) {
  const [{ company, recovery_key }] = withoutWindow(home, [
    { call: "create_company", args: { name: "Ferretería Ñuñoa", profile: "negocio" } },
  ]);
  withoutWindow(home, [{ call: "open_company", args: { uid: company.uid } }, { sql }]);
  return recovery_key;
}

/** Runs in the page: the chosen row's place in the list, if all of it can be read there. */
function rowInSight() {
  const [list, head, row] = [".data-table", ".table-head", "[role=row][aria-selected=true]"].map(part =>
    document.querySelector(part),
  );
  const { top, bottom } = row.getBoundingClientRect();
  const inside = top > head.getBoundingClientRect().bottom - 1 && bottom < list.getBoundingClientRect().bottom + 1;
  const cut = [row, ...row.querySelectorAll("*")].some(part => part.scrollWidth > part.clientWidth + 1);
  return inside && !cut && row.offsetHeight > head.offsetHeight ? row.ariaRowIndex - 1 : null;
}

test("the list of 20,000 products is drawn at once, whole a moment later, and readable to its end", async t => {
  const home = newHome();
  const key = fill(
    home,
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 20000)
    INSERT INTO products (uid, sku, name, price_minor, created_at)
    SELECT 'p' || i, printf('P-%05d', i), 'Tornillo ' || i || replace(hex(zeroblob(9)), '00', ' de acero inoxidable'),
      1000 + i, '' FROM n`,
  );
  const window = await Window.open(home);
  await window.type("Clave de recuperación", key);
  await window.press("Enter");
  await window.shows("listo para trabajar");

  const drawn = await window.run(async () => {
    const begin = performance.now();
    location.hash = "#/productos";
    while (!document.querySelector("[role=row][aria-rowindex]")) await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - begin;
  });
  t.diagnostic(`the list of 20,000 products was drawn in ${Math.round(drawn)} ms (goal 300 ms)`);
  await window.shows("20.000");
  await window.run(() => document.querySelector(".data-table").focus());
  for (const [key, place] of Object.entries({ End: 20_000, ArrowUp: 19_999, Home: 1, ArrowDown: 2 })) {
    await window.press(key);
    await window.until(async () => (await window.run(rowInSight)) === place);
  }
  await window.type("Buscar productos", "tornillo 19999");
  await window.shows("$20.999");
  await window.close();
});
