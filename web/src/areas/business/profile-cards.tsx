import { Building2, Sprout, Store } from "lucide-react";
import { useId } from "react";
import { PROFILE_LABELS } from "../../base";
import type { CompanyProfile } from "../../base/api";
import "./profile.css";

export const PROFILE_TEXTS = {
  emprendedor:
    "Estoy comenzando. Productos, precios, cotizaciones, ventas, gastos y caja. Sin datos tributarios obligatorios.",
  negocio: "Ya vendo con regularidad. Compras, stock, cuentas por cobrar y por pagar, bancos y reportes.",
  empresa: "Empresa constituida. Varios usuarios, bodegas, contabilidad interna, comercio exterior y más.",
};

const ICONS = { emprendedor: Sprout, negocio: Store, empresa: Building2 };

interface ProfileCardsProps {
  /** What stands under each name. */
  texts: Record<CompanyProfile, string>;
  value: CompanyProfile;
  onChange(profile: CompanyProfile): void;
}

export function ProfileCards({ texts, value, onChange }: ProfileCardsProps) {
  const name = useId();
  return (Object.keys(texts) as CompanyProfile[]).map(profile => {
    const Icon = ICONS[profile];
    return (
      <label key={profile} className="choice profile">
        <input type="radio" name={name} checked={profile === value} onChange={() => onChange(profile)} />
        <Icon size={22} aria-hidden />
        <strong>{PROFILE_LABELS[profile]}</strong>
        <span className="muted">{texts[profile]}</span>
      </label>
    );
  });
}
