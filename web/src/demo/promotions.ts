import { sumOf } from "../base";
import type { PromoRule, PromotionEntry, PromotionInput, PromotionKind } from "../base/api";
import { catalog, productsOfCategory, productView } from "./catalog";
import { customerOf } from "./customers";
import { byUid, change, found, type Operations, refuse, required, saved, texts } from "./operation";
import { clock, newUid, now, part } from "./state";
import { productOf } from "./stock";

type Promotion = Omit<PromotionEntry, "status" | "products" | "category" | "category_product_uids" | "customers">;

const promotions = part(() => ({ all: [] as Promotion[] }));
const promotionOf = (uid: string) => found(byUid(promotions.all, uid), "esa promoción");

function statusOf({ active, starts_on, ends_on }: Promotion) {
  if (!active) return "pausada";
  if (starts_on && starts_on > clock.today) return "programada";
  return ends_on && ends_on < clock.today ? "vencida" : "activa";
}

const entries = () =>
  [...promotions.all].reverse().map((promotion): PromotionEntry => {
    const { items, category_uid, customer_uids } = promotion.rule;
    return {
      ...promotion,
      status: statusOf(promotion),
      products: items.map(({ product_uid, qty_milli }) => {
        const { uid, sku, name, unit, price_minor, cost_e4 } = productView(productOf(product_uid));
        return { uid, sku, name, unit, price_minor, cost_e4, qty_milli };
      }),
      category: byUid(catalog.categories, category_uid)?.name ?? null,
      category_product_uids: category_uid ? productsOfCategory(category_uid).map(product => product.uid) : [],
      customers: customer_uids.map(uid => ({ uid, name: customerOf(uid).name })),
    };
  });

const isShare = (ppm: number | null) => ppm !== null && ppm > 0 && ppm < 1_000_000;

function checkPack({ items, pack_price_minor, pct_ppm }: PromoRule) {
  if (items.length < 2 && sumOf(items, item => item.qty_milli) < 2000)
    refuse("Un pack necesita al menos dos productos o dos unidades.");
  if (items.some(item => item.qty_milli <= 0)) refuse("Cada producto del pack necesita una cantidad.");
  if ((pack_price_minor ?? 0) > 0 === isShare(pct_ppm))
    refuse("Indica el precio del pack o el porcentaje de descuento (uno de los dos).");
}

function checkRule({ kind, rule: given }: PromotionInput) {
  const rule: PromoRule = {
    category_uid: given.category_uid ?? null,
    all_products: !!given.all_products,
    pack_price_minor: given.pack_price_minor ?? null,
    pct_ppm: given.pct_ppm ?? null,
    mixed: !!given.mixed,
    buy: given.buy ?? 0,
    pay: given.pay ?? 0,
    customer_uids: given.customer_uids ?? [],
    items: (given.items ?? []).map(item => ({
      product_uid: productOf(item.product_uid).uid,
      qty_milli: item.qty_milli ?? 0,
    })),
    tiers: (given.tiers ?? [])
      .map(tier => ({ min_milli: 0, pct_ppm: 0, ...tier }))
      .sort((a, b) => a.min_milli - b.min_milli),
  };
  const scoped = rule.all_products || !!rule.category_uid || rule.items.length > 0;
  if (kind === "pack") checkPack(rule);
  else if (kind === "cantidad" || kind === "lleva_paga") {
    if (!scoped) refuse("Elige los productos, una categoría o todos los productos.");
    if (
      kind === "cantidad" &&
      !(rule.tiers.length > 0 && rule.tiers.every(tier => tier.min_milli > 0 && isShare(tier.pct_ppm)))
    )
      refuse("Revisa los tramos: cantidad mínima y porcentaje entre 0 y 100.");
    if (kind === "cantidad" && new Set(rule.tiers.map(tier => tier.min_milli)).size < rule.tiers.length)
      refuse("Hay dos tramos con la misma cantidad.");
    if (kind === "lleva_paga" && (rule.pay < 1 || rule.pay >= rule.buy))
      refuse("En «lleva X paga Y», Y debe ser menor que X (ej. lleva 3 paga 2).");
  } else {
    rule.all_products ||= !scoped;
    if (!isShare(rule.pct_ppm)) refuse("El porcentaje debe ser mayor que 0 y menor que 100.");
    if (kind === "cliente" && rule.customer_uids.length === 0) refuse("Elige al menos un cliente.");
  }
  return rule;
}

export const promotionOperations = {
  promotions: entries,
  save_promotion: change(saved("promocion"), ({ uid, input }) => {
    const fields = {
      name: required(input.name, "El nombre de la promoción es obligatorio."),
      kind: input.kind as PromotionKind,
      rule: checkRule(input),
      active: input.active ?? true,
      ...texts(input, ["starts_on", "ends_on", "notes"]),
    };
    if (fields.starts_on && fields.ends_on && fields.ends_on < fields.starts_on)
      refuse("La promoción termina antes de empezar.");
    if (uid) Object.assign(promotionOf(uid), fields);
    else promotions.all.push({ ...fields, uid: newUid("prm"), created_at: now() });
    return entries();
  }),
  set_promotion_active: change("promocion.estado", ({ uid, active }) => {
    promotionOf(uid).active = active;
    return entries();
  }),
  delete_promotion: change("promocion.eliminar", ({ uid }) => {
    promotions.all.splice(promotions.all.indexOf(promotionOf(uid)), 1);
    return entries();
  }),
} satisfies Operations;
