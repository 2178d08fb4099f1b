import { formatQty, groupBy, joined, mulDiv, sumOf } from "../base";
import type { ProductInventory, StockDocument, StockStatus } from "../base/api";
import { productView } from "./catalog";
import { supplierOf } from "./customers";
import { byUid, change, finds, found, type Operations, refuse, required, sorted, stretchOf, text } from "./operation";
import { newUid, nextNumber, part } from "./state";
import {
  activeReservations,
  goodOf,
  goods,
  goodsByName,
  knownCost,
  movementsOf,
  moveStock,
  onHand,
  productOf,
  reserved,
  stock,
  stockValueAt,
  warehouseOf,
} from "./stock";
import { awaited, reorder, reorderOf, stockRow, WINDOW_DAYS } from "./stock-analysis";
import { can, me } from "./users";

type Document = Omit<StockDocument, "description"> & { warehouse_uids: string[]; about?: string };
export const inventory = part(() => ({ documents: [] as Document[] }));

/** A cost as the user at work may know it. */
const seen = (cost: number) => (can("costos.ver") ? cost : 0);

function seenStockRow(product: Parameters<typeof stockRow>[0]) {
  const row = stockRow(product);
  return { ...row, avg_cost_e4: seen(row.avg_cost_e4), stock_value_minor: seen(row.stock_value_minor) };
}

/** The main one first, the archived ones last. */
const listedWarehouses = () =>
  sorted(stock.warehouses, one => `${Number(one.archived)}${Number(!one.is_default)}${one.name}`);

const warehouseRows = () =>
  listedWarehouses().map(warehouse => ({
    ...warehouse,
    stock_value_minor: seen(sumOf(goods(), good => stockValueAt(stock.warehouses.indexOf(warehouse), good))),
    products_with_stock: goods().filter(good => onHand(good, warehouse.uid) !== 0).length,
  }));

function openWarehouse(uid: string) {
  const warehouse = warehouseOf(uid);
  return warehouse.archived ? refuse("La bodega está archivada.", "bodega") : warehouse;
}

const warehouseName = (name: string) => required(name, "El nombre de la bodega es obligatorio.", "nombre");

function productInventory(uid: string, warehouse?: string | null): ProductInventory {
  const product = productOf(uid);
  let balance_milli = 0;
  const kardex = sorted(movementsOf(product, warehouse), one => one.date).map(
    ({ product_uid: _, line_no: __, warehouse_uid, ...movement }) => {
      balance_milli += movement.qty_milli;
      const costs = { unit_cost_e4: seen(movement.unit_cost_e4), avg_cost_after_e4: seen(movement.avg_cost_after_e4) };
      return { ...movement, ...costs, warehouse_name: warehouseOf(warehouse_uid).name, balance_milli };
    },
  );
  return {
    product: productView(product),
    by_warehouse: listedWarehouses()
      .filter(one => !one.archived)
      .map(({ uid, name }) => ({
        warehouse_uid: uid,
        warehouse_name: name,
        on_hand_milli: onHand(product, uid),
        reserved_milli: reserved(product, uid),
        avg_cost_e4: seen(movementsOf(product, uid).at(-1)?.avg_cost_after_e4 ?? 0),
      })),
    awaited: awaited(product),
    kardex: kardex.reverse(),
    analysis: product.kind === "producto" ? seenStockRow(product) : null,
    settings: reorderOf(product),
  };
}

/** A new stock document, and the source of its movements. */
function begin(
  type: string,
  kind: StockDocument["kind"],
  { date, lines }: { date: string; lines: { product_uid: string }[] },
  warehouse_uids: string[],
  about?: string,
) {
  if (lines.length === 0) refuse("Agrega al menos un producto.", "sin_lineas");
  for (const [uid, { length }] of groupBy(lines, line => line.product_uid))
    if (length > 1) refuse(`${productOf(uid).name} está repetido.`);
  const document = {
    uid: newUid(type.toLowerCase()),
    number: nextNumber(type),
    kind,
    date,
    warehouse_uids,
    about,
    lines: lines.length,
    created_by: me().display_name,
  };
  inventory.documents.push(document);
  return { document, source: { type, uid: document.uid, number: document.number, date } };
}

function stockedProduct(uid: string) {
  const product = found(byUid(stock.products, uid), "uno de los productos");
  return product.kind === "producto" ? product : refuse(`${product.name} es un servicio: no lleva stock.`, "servicio");
}

const goodsFound = (query: string | null | undefined) =>
  goodsByName()
    .map(productView)
    .filter(({ name, sku, category }) => finds(query, name, sku, category));

export const inventoryOperations = {
  inventory_overview({ filter, stretch }) {
    const rows = goodsByName().map(seenStockRow);
    const are = (status: StockStatus) => rows.filter(row => row.status === status).length;
    const left = rows.filter(
      row => row.status === (filter?.status ?? row.status) && finds(filter?.query, row.name, row.sku),
    );
    return {
      window_days: WINDOW_DAYS,
      products: {
        all: rows.length,
        with_stock: rows.filter(row => row.on_hand_milli > 0).length,
        sin_stock: are("sin_stock"),
        riesgo_quiebre: are("riesgo_quiebre"),
        bajo_minimo: are("bajo_minimo"),
        sin_movimiento: are("sin_movimiento"),
      },
      count: left.length,
      rows: stretchOf(left, stretch),
      total_value_minor: sumOf(rows, row => row.stock_value_minor),
      total_sale_value_minor: sumOf(goods(), good => mulDiv(Math.max(onHand(good), 0), good.price_minor, 1000)),
    };
  },
  product_inventory: ({ uid, warehouseUid }) => productInventory(uid, warehouseUid),
  update_reorder_settings: change("producto.reorden", ({ uid, input: { min_milli, ...settings } }) => {
    if (settings.excess_coverage_days <= settings.target_coverage_days)
      refuse("El umbral de exceso debe ser mayor que la cobertura objetivo.", "valores");
    productOf(uid).min_milli = min_milli;
    reorder.byProduct[uid] = { ...settings, lead_time_days: settings.lead_time_days ?? null };
    return productInventory(uid);
  }),

  stock_documents: () =>
    sorted(inventory.documents, one => one.date)
      .reverse()
      .map(({ warehouse_uids, about, ...document }) => {
        const warehouses = warehouse_uids.map(uid => warehouseOf(uid).name).join(" → ");
        return { ...document, description: joined(" · ", warehouses, about) };
      }),
  add_stock: change("inventario.ingreso", ({ input }) => {
    const { uid: warehouse_uid } = openWarehouse(input.warehouse_uid);
    const reason = joined(
      " · ",
      input.supplier_uid && supplierOf(input.supplier_uid).name,
      text(input.reference),
      text(input.notes),
    );
    const { source } = begin("ING", "ingreso", input, [warehouse_uid], reason);
    for (const { product_uid, qty_milli, unit_cost_minor = null } of input.lines) {
      const good = stockedProduct(product_uid);
      if (qty_milli <= 0) refuse(`${good.name}: la cantidad que llegó debe ser mayor que cero.`, "cantidad");
      if ((unit_cost_minor ?? 0) < 0) refuse(`Revisa el costo de ${good.name}.`, "costo");
      const cost_e4 = unit_cost_minor === null ? knownCost(good, warehouse_uid) : unit_cost_minor * 10_000;
      moveStock(good, "entrada", qty_milli, { ...source, warehouse_uid, reason: reason || null }, cost_e4);
    }
    return { number: source.number, moved_lines: input.lines.length };
  }),
  transfer_stock: change("inventario.transferir", ({ input }) => {
    const [from, to] = [openWarehouse(input.from_uid), openWarehouse(input.to_uid)];
    if (from === to) refuse("Elige bodegas de origen y destino distintas.", "bodegas");
    const { source } = begin("TRA", "transferencia", input, [from.uid, to.uid]);
    for (const { product_uid, qty_milli } of input.lines) {
      const good = stockedProduct(product_uid);
      const held = onHand(good, from.uid);
      if (qty_milli <= 0) refuse("Las cantidades a transferir deben ser mayores que cero.", "cantidad");
      if (qty_milli > held)
        refuse(
          `${good.name}: en ${from.name} hay ${formatQty(held)} y quieres mover ${formatQty(qty_milli)}.`,
          "sin_stock",
        );
      const cost_e4 = moveStock(good, "transferencia_salida", -qty_milli, {
        ...source,
        warehouse_uid: from.uid,
        reason: `A ${to.name}`,
      });
      moveStock(
        good,
        "transferencia_entrada",
        qty_milli,
        { ...source, warehouse_uid: to.uid, reason: `Desde ${from.name}` },
        cost_e4,
      );
    }
    return { number: source.number, moved_lines: input.lines.length };
  }),
  adjust_stock: change("inventario.ajustar", ({ input }) => {
    const reason = required(
      input.reason,
      "Escribe el motivo del ajuste (queda en el kárdex y la auditoría).",
      "motivo",
      300,
    );
    const { uid: warehouse_uid } = openWarehouse(input.warehouse_uid);
    const counting = input.kind === "conteo";
    if (counting && input.lines.some(line => line.qty_milli < 0)) refuse("Una cantidad contada no puede ser negativa.");
    const { document, source } = begin("AJU", counting ? "conteo" : "ajuste", input, [warehouse_uid], reason);
    document.lines = 0;
    for (const line of input.lines) {
      const good = goodOf(line.product_uid);
      const difference = good && line.qty_milli - (counting ? onHand(good, warehouse_uid) : 0);
      if (!difference) continue;
      moveStock(good, "ajuste", difference, { ...source, warehouse_uid, reason });
      document.lines++;
    }
    if (document.lines === 0)
      refuse(
        counting
          ? "Lo contado coincide con el stock registrado: no hay nada que ajustar."
          : "Indica al menos una diferencia distinta de cero.",
        "sin_cambios",
      );
    return { number: source.number, moved_lines: document.lines };
  }),

  warehouses: warehouseRows,
  create_warehouse: change("bodega.crear", ({ name }) => {
    const code = `B${stock.warehouses.length + 1}`;
    stock.warehouses.push({ uid: newUid("wh"), code, name: warehouseName(name), is_default: false, archived: false });
    return warehouseRows();
  }),
  rename_warehouse: change("bodega.editar", ({ uid, name }) => {
    warehouseOf(uid).name = warehouseName(name);
    return warehouseRows();
  }),
  set_default_warehouse: change("bodega.principal", ({ uid }) => {
    warehouseOf(uid).archived = false;
    for (const warehouse of stock.warehouses) warehouse.is_default = warehouse.uid === uid;
    return warehouseRows();
  }),
  archive_warehouse: change("bodega.archivar", ({ uid }) => {
    const warehouse = warehouseOf(uid);
    if (warehouse.is_default)
      refuse("La bodega principal no se archiva: elige otra como principal primero.", "principal");
    if (goods().some(good => onHand(good, uid) !== 0))
      refuse("La bodega tiene stock: transfiérelo antes de archivarla.", "con_stock");
    if (activeReservations().some(one => one.warehouse_uid === uid))
      refuse("La bodega tiene ventas por despachar: despáchalas antes de archivarla.", "con_stock");
    warehouse.archived = true;
    return warehouseRows();
  }),
  warehouse_stock: ({ warehouseUid, query, stretch }) =>
    stretchOf(goodsFound(query), stretch).map(product => ({
      product,
      on_hand_milli: onHand(productOf(product.uid), warehouseUid),
    })),
  count_goods: ({ query }) => goodsFound(query).length,
  inventory_settings: () => ({ allow_negative: stock.allow_negative }),
  update_inventory_settings: change("inventario.config", ({ settings }) => {
    stock.allow_negative = settings.allow_negative;
    return settings;
  }),
} satisfies Operations;
