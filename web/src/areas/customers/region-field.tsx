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

interface RegionFieldProps {
  value: string | null | undefined;
  onChange: (region: string) => void;
  optional?: boolean;
  disabled?: boolean;
}

/** A stored region that is none of the sixteen stays a choice. */
export function RegionField(props: RegionFieldProps) {
  const { value } = props;
  const regions = !value || REGIONS.includes(value) ? REGIONS : [value, ...REGIONS];
  return <SelectField label="Región" options={[{ value: "", label: "—" }, ...regions]} {...props} />;
}
