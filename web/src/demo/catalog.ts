import { STOCK_POLICIES } from "../areas/catalog/choices";
import { costSheetTotals, EMPTY_COST_SHEET, isUsed } from "../areas/catalog/pricing";
import type {
  CostSheetInput,
  NewProductInput,
  ProductFilterInput,
  ProductPatchInput,
  ProductSummary,
} from "../base/api";
import { REFERENCE_KINDS } from "../base/tables";
import { vatRate } from "./business";
import {
  byUid,
  change,
  finds,
  found,
  type Operations,
  refuse,
  required,
  sameText,
  sorted,
  stretchOf,
  text,
} from "./operation";
import { clock, newUid, now, part } from "./state";
import { defaultWarehouse, movementsOf, moveStock, onHand, type Product, productOf, reserved, stock } from "./stock";
import { can } from "./users";

export const catalog = part(() => ({
  categories: [] as { uid: string; name: string }[],
  referenceKinds: [] as { id: number; label: string; archived: boolean }[],
}));

const categoryOf = (uid: string) => found(byUid(catalog.categories, uid), "esa categoría");

const extraCategories = (product: Product) =>
  sorted(
    catalog.categories.filter(({ uid }) => product.extra_category_uids.includes(uid)),
    one => one.name,
  );

export const productsOfCategory = (uid: string) =>
  stock.products.filter(product => product.category_uid === uid || product.extra_category_uids.includes(uid));

export function productView(product: Product): ProductSummary {
  const extra = extraCategories(product);
  const { created_at: _, ...kept } = product;
  return {
    ...kept,
    on_hand_milli: onHand(product),
    sellable_milli: onHand(product, defaultWarehouse()) - reserved(product, defaultWarehouse()),
    has_movements: movementsOf(product).length > 0,
    category: byUid(catalog.categories, product.category_uid)?.name ?? null,
    extra_category_uids: extra.map(one => one.uid),
    extra_categories: extra.map(one => one.name),
    ...(!can("costos.ver") && { cost_e4: 0, cost_sheet: null }),
  };
}

const categoryRows = () =>
  sorted(catalog.categories, one => one.name).map(one => ({
    ...one,
    product_count: productsOfCategory(one.uid).length,
  }));

/** The first of the others takes the place of a main category. */
function leaveCategory(product: Product, uid: string) {
  const others = extraCategories(product).flatMap(one => (one.uid === uid ? [] : one.uid));
  if (product.category_uid === uid) product.category_uid = others.shift() ?? null;
  product.extra_category_uids = others;
}

function sheetAndCost(given: CostSheetInput | null | undefined) {
  const sheet = { ...EMPTY_COST_SHEET, ...given };
  if (!isUsed(sheet)) return null;
  const { unit_cost_e4, notes } = costSheetTotals(sheet, vatRate());
  return unit_cost_e4 > 0 ? { sheet, unit_cost_e4 } : refuse(notes[0] ?? "El costo avanzado quedó en cero.", "costo");
}

/** What a new and an edited product are both given. */
function sharedFields(input: NewProductInput | ProductPatchInput, before?: Product) {
  const name = required(input.name, "El nombre del producto es obligatorio.", "nombre");
  const policy = input.stock_policy ?? before?.stock_policy ?? "general";
  const extra = input.extra_category_uids ?? before?.extra_category_uids ?? [];
  if (extra.length > 20) refuse("Un producto puede tener hasta 20 categorías.");
  return {
    name,
    unit: text(input.unit)?.toLowerCase() ?? "un",
    price_minor: input.price_minor,
    taxable: input.taxable ?? true,
    stock_policy: STOCK_POLICIES.find(one => one.value === policy)?.value ?? refuse("Regla de stock no válida."),
    category_uid: input.category_uid ? categoryOf(input.category_uid).uid : null,
    extra_category_uids: extra.map(uid => categoryOf(uid).uid).filter(uid => uid !== input.category_uid),
  };
}

function freeSku(sku: string, own?: Product) {
  const taken = stock.products.some(one => one !== own && one.sku.toLowerCase() === sku.toLowerCase());
  return taken ? refuse("Ya existe un producto con ese código.", "duplicado") : sku;
}

export function referenceKinds() {
  const own = sorted(
    catalog.referenceKinds.filter(kind => !kind.archived),
    kind => kind.label,
  );
  return [
    ...REFERENCE_KINDS.slice(0, -1),
    ...own.map(({ id, label }) => ({ code: `C:${label}`, label, custom_id: id })),
    ...REFERENCE_KINDS.slice(-1),
  ];
}

function foundProducts(query: string, filter: ProductFilterInput | null | undefined) {
  const shown = filter?.category && filter.category !== "sin" ? productsOfCategory(filter.category) : stock.products;
  const hits = sorted(shown.map(productView), one => one.name).filter(
    one =>
      finds(query, one.name, one.sku, one.category, ...one.extra_categories) &&
      (filter?.category !== "sin" || !one.category_uid) &&
      (filter?.view !== "servicios" || one.kind === "servicio") &&
      (filter?.view !== "bajo" || (one.kind === "producto" && one.on_hand_milli <= one.min_milli)),
  );
  return hits.sort((a, b) => Number(sameText(b.sku, query)) - Number(sameText(a.sku, query)));
}

export const catalogOperations = {
  search_products: ({ query, limit, filter, stretch }) =>
    stretchOf(foundProducts(query, filter), stretch).slice(0, limit ?? undefined),
  count_products: ({ query, filter }) => foundProducts(query, filter).length,
  product: ({ uid }) => productView(productOf(uid)),
  add_product: change("producto.crear", ({ input }) => {
    const costed = sheetAndCost(input.cost_sheet);
    const product: Product = {
      ...sharedFields(input),
      uid: newUid("pro"),
      sku: freeSku(text(input.sku) ?? `P-${stock.products.length + 1}`),
      kind: input.kind === "servicio" ? "servicio" : "producto",
      cost_e4: costed?.unit_cost_e4 ?? (input.cost_minor ?? 0) * 10_000,
      cost_sheet: costed?.sheet ?? null,
      min_milli: 0,
      created_at: now(),
    };
    stock.products.push(product);
    const opening = input.initial_stock_milli ?? 0;
    if (product.kind === "producto" && opening > 0)
      moveStock(product, "inicial", opening, {
        type: "AJU",
        uid: null,
        number: "Stock inicial",
        reason: "Stock inicial",
        date: clock.today,
      });
    return productView(product);
  }),
  update_product: change("producto.editar", ({ uid, patch }) => {
    const product = productOf(uid);
    const fields = sharedFields(patch, product);
    const sku = freeSku(required(patch.sku, "El código es obligatorio.", "codigo"), product);
    const costed = sheetAndCost(patch.cost_sheet);
    const typed_e4 = typeof patch.cost_minor === "number" ? patch.cost_minor * 10_000 : product.cost_e4;
    if (movementsOf(product).length === 0) product.cost_e4 = costed?.unit_cost_e4 ?? typed_e4;
    else if (!costed && Math.abs(typed_e4 - product.cost_e4) > 5000)
      refuse(
        "El producto ya tiene movimientos de stock: su costo promedio lo mueven las compras y los ajustes.",
        "regla",
      );
    if (patch.cost_sheet) product.cost_sheet = costed?.sheet ?? null;
    if (product.kind === "servicio") fields.stock_policy = product.stock_policy;
    return productView(Object.assign(product, fields, { sku, min_milli: patch.min_milli }));
  }),

  product_categories: categoryRows,
  save_category: change(
    ({ uid }) => (uid ? "categoria.renombrar" : "categoria.crear"),
    ({ uid, ...args }) => {
      const name = required(args.name, "El nombre de la categoría es obligatorio (hasta 80 caracteres).", "nombre", 80);
      if (catalog.categories.some(one => one.uid !== uid && sameText(one.name, name)))
        refuse("Ya existe una categoría con ese nombre.", "duplicado");
      if (uid) categoryOf(uid).name = name;
      else catalog.categories.push({ uid: newUid("cat"), name });
      return categoryRows();
    },
  ),
  delete_category: change("categoria.eliminar", ({ uid }) => {
    const category = categoryOf(uid);
    for (const product of stock.products) leaveCategory(product, uid);
    catalog.categories = catalog.categories.filter(one => one !== category);
    return categoryRows();
  }),
  assign_category: change("categoria.asignar", ({ productUids, categoryUid }) => {
    const uid = categoryUid ? categoryOf(categoryUid).uid : null;
    for (const product of productUids.map(productOf)) {
      if (!uid || !product.category_uid) {
        product.category_uid = uid;
        product.extra_category_uids = product.extra_category_uids.filter(one => one !== uid);
      } else if (!productsOfCategory(uid).includes(product)) product.extra_category_uids.push(uid);
    }
    return categoryRows();
  }),
  remove_product_category: change("categoria.quitar", ({ productUid, categoryUid }) => {
    leaveCategory(productOf(productUid), categoryUid);
    return categoryRows();
  }),

  reference_kinds: referenceKinds,
  add_reference_kind: change("referencia.tipo", args => {
    const label = required(args.label, "Escribe el nombre del tipo (hasta 40 caracteres).", "validacion", 40);
    if (referenceKinds().some(kind => sameText(kind.label, label))) refuse("Ese tipo ya existe.");
    catalog.referenceKinds.push({ id: catalog.referenceKinds.length + 1, label, archived: false });
    return referenceKinds();
  }),
  archive_reference_kind: change("referencia.tipo", ({ id }) => {
    found(catalog.referenceKinds[id - 1], "ese tipo de referencia").archived = true;
    return referenceKinds();
  }),
} satisfies Operations;
