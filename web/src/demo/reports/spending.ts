// The reports of where the money went: purchases, expenses, stock and imports.
import { STAGES } from "../../areas/imports/terms";
import { daysBetween, groupBy, mulDiv, plural, sumOf } from "../../base";
import { productView } from "../catalog";
import { supplierOf } from "../customers";
import { expenseCategoryOf } from "../expenses";
import { type Import, importing } from "../imports";
import { paidOf } from "../money";
import { sorted } from "../operation";
import { goodsByName, onHand, stockValue } from "../stock";
import { can } from "../users";
import { dated, expensesIn, largestFirst, productLink, purchasesIn, soldIn } from "./facts";
import { type Builders, scaled } from "./table";

const sums = <Key extends string>(list: Record<NoInfer<Key>, number>[], ...keys: Key[]) =>
  keys.map(key => sumOf(list, one => one[key]));

const dayOf = (folder: Import) => folder.purchase_date ?? folder.created_at.slice(0, 10);

export const spendingReports: Builders = {
  compras_proveedor(table, { from, to }) {
    table.head(["proveedor", "Proveedor", "text"], ["rut", "RUT", "rut"], ["docs", "Documentos", "int"]);
    table.head(["neto", "Neto"], ["exento", "Exento"], ["iva", "IVA"], ["total", "Total"], ["deuda", "Por pagar"]);
    const purchases = purchasesIn(from, to).map(({ uid, supplier_uid, totals }) => ({
      ...totals,
      supplier_uid,
      owed: totals.total_minor - paidOf(uid),
    }));
    const suppliers = groupBy(purchases, one => supplierOf(one.supplier_uid));
    for (const [{ name, rut }, all] of largestFirst(suppliers, ([, all]) => sumOf(all, one => one.total_minor)))
      table.add([name, rut, all.length, ...sums(all, "net_minor", "exempt_minor", "tax_minor", "total_minor", "owed")]);
    table.total(plural(suppliers.size, "proveedor", "proveedores"), "docs", "neto", "exento", "iva", "total", "deuda");
    table.addShare("total");
    table.figure("Compras (total)", table.sum("total"));
    table.figure("IVA crédito", table.sum("iva"));
    table.figure("Por pagar de estas compras", table.sum("deuda"));
  },

  gastos_categoria(table, { from, to }) {
    table.head(["categoria", "Categoría", "text"], ["tipo", "Tipo", "text"], ["cantidad", "Gastos", "int"]);
    table.head(["neto", "Neto"], ["iva", "IVA"], ["total", "Total"]);
    const expenses = expensesIn(from, to).sort((a, b) => a.category_id - b.category_id);
    const categories = groupBy(expenses, one => expenseCategoryOf(one.category_id));
    for (const [{ name, behavior }, all] of largestFirst(categories, ([, all]) => sumOf(all, one => one.net_minor))) {
      const amounts = sums(all, "net_minor", "tax_minor", "total_minor");
      table.add([name, behavior === "fijo" ? "Fijo" : "Variable", all.length, ...amounts]);
    }
    table.total("Total", "cantidad", "neto", "iva", "total");
    table.addShare("neto");
    const fixed = sumOf(expenses, one => (expenseCategoryOf(one.category_id).behavior === "fijo" ? one.net_minor : 0));
    table.figure("Gastos netos", table.sum("neto"));
    table.figure("Fijos", fixed);
    table.figure("Variables", table.sum("neto") - fixed);
    table.plot("neto");
  },

  inventario(table, { from, to }) {
    table.head(["codigo", "Código", "text"], ["producto", "Producto", "text"], ["categoria", "Categoría", "text"]);
    table.head(["stock", "Stock", "qty"], ["unidad", "Unidad", "text"], ["costo", "Costo unitario"]);
    table.head(["valor", "Valor"], ["vendido", "Vendido en el período", "qty"]);
    table.head(["rotacion", "Rotación (veces)", "ratio"], ["dias", "Días de inventario", "days"]);
    const [goods, sold] = [largestFirst(goodsByName(), stockValue), soldIn(from, to)];
    for (const good of goods) {
      const { sku, name, category, on_hand_milli, unit, cost_e4 } = productView(good);
      const [value, { qty_milli, cost }] = [stockValue(good), sold(good)];
      const days = scaled(daysBetween(from, to) + 1, Math.max(on_hand_milli, 0), qty_milli);
      const held = [on_hand_milli, unit, mulDiv(cost_e4, 1, 10_000), value];
      table.add([sku, name, category, ...held, qty_milli, scaled(cost, 100, value), days], productLink(good));
    }
    table.total("Total", "valor")[1] = plural(goods.length, "producto", "productos");
    const stocked = goods.filter(good => onHand(good) > 0);
    const idle = stocked.filter(good => sold(good).qty_milli === 0);
    const idle_minor = sumOf(idle, stockValue);
    table.figure("Valor del inventario (hoy)", table.sum("valor"));
    table.figure("Productos con stock", stocked.length, "int");
    table.figure("Sin ventas en el período", idle.length, "int", idle.length > 0 ? "warning" : null);
    table.figure("Capital inmovilizado", idle_minor, "money", idle_minor > 0 ? "warning" : null);
    table.notes = [
      "Stock y costo son los de hoy; lo vendido, la rotación y los días de inventario usan el período elegido.",
      "La cuenta «Mercaderías» de la contabilidad puede diferir: sube con la factura del proveedor, no al recibir, " +
        "y lo vendido antes de llegar salió al costo de ese día.",
    ];
  },

  importaciones(table, { from, to }) {
    table.head(["carpeta", "Carpeta", "text"], ["proveedor", "Proveedor", "text"], ["etapa", "Etapa", "text"]);
    table.head(["fecha", "Fecha", "date"], ["eta", "ETA", "date"], ["moneda", "Moneda", "text"], ["fob", "FOB", "fx"]);
    table.head(["costo", "Costo final (CLP)"], ["unidades", "Unidades", "qty"], ["unitario", "Costo por unidad"]);
    const folders = dated(importing.imports, dayOf, from, to).filter(folder => folder.stage !== "anulada");
    for (const folder of sorted(folders, dayOf).reverse()) {
      const { number, supplier_uid, stage, eta, currency_code, fob_minor, landed_total_clp: landed } = folder;
      const units = sumOf(folder.items, item => item.qty_milli);
      const names = [number, supplier_uid ? supplierOf(supplier_uid).name : "—", STAGES[stage].label];
      const fob_e2 = fob_minor && mulDiv(fob_minor, 100, 10 ** folder.currency_decimals);
      table.add(
        [
          ...names,
          dayOf(folder),
          eta,
          currency_code,
          fob_e2,
          landed,
          units,
          landed ? scaled(landed, 1000, units) : null,
        ],
        can("costos.ver") ? `/comex/importacion/${folder.uid}` : null,
      );
    }
    table.total(plural(folders.length, "carpeta", "carpetas"), "costo");
    table.figure("Carpetas", folders.length, "int");
    if (!can("costos.ver")) return;
    table.figure("Costo final total", table.sum("costo"));
    table.notes = ["El costo final es el último calculado en cada carpeta (estimado hasta que se cierra)."];
  },
};
