import { SelectField } from "../../ui";

/** From north to south. */
export const REGIONS = [
  "Arica y Parinacota",
  "Tarapacá",
  "Antofagasta",
  "Atacama",
  "Coquimbo",
  "Valparaíso",
  "Metropolitana",
  "O'Higgins",
  "Maule",
  "Ñuble",
  "Biobío",
  "La Araucanía",
  "Los Ríos",
  "Los Lagos",
  "Aysén",
  "Magallanes",
];

/** A stored region that is none of the sixteen stays a choice. */
export function RegionField({
  value,
  onChange,
  optional,
}: {
  value: string;
  onChange(region: string): void;
  optional?: boolean;
}) {
  const regions = !value || REGIONS.includes(value) ? REGIONS : [value, ...REGIONS];
  const options = [{ value: "", label: "—" }, ...regions.map(region => ({ value: region, label: region }))];
  return <SelectField label="Región" optional={optional} options={options} value={value} onChange={onChange} />;
}
