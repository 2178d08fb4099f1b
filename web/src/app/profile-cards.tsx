import { Building2, Sprout, Store } from "lucide-react";
import { useId } from "react";
import { PROFILE_LABELS } from "../ui";
import type { CompanyProfile } from "./api";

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
      <label key={profile} className="profile">
        <input type="radio" name={name} checked={profile === value} onChange={() => onChange(profile)} />
        <Icon size={22} aria-hidden />
        <strong>{PROFILE_LABELS[profile]}</strong>
        <span className="muted">{texts[profile]}</span>
      </label>
    );
  });
}
