// The legal figures that the demonstration brings along. The installed program brings none.

const PACKAGE = "DEMO-2026";

const VALUES: Record<string, [value: number, source: string]> = {
  IVA_TASA_GENERAL_PPM: [190_000, "DL 825, artículo 14"],
  ARANCEL_GENERAL_PPM: [60_000, "Ley 18.525, arancel general sobre el valor CIF"],
  SEGURO_TEORICO_PPM: [20_000, "Compendio de Normas Aduaneras, seguro teórico sobre el valor FOB"],
  COMEX_PLATAFORMA_MAX_USD_CENTS: [50_000, "Ley 21.713, compras de bajo valor en plataformas"],
  COMEX_COURIER_MAX_USD_CENTS: [300_000, "Compendio de Normas Aduaneras, envíos de entrega rápida"],
  COMEX_CARGA_SIN_AGENTE_MAX_USD_CENTS: [100_000, "Ordenanza de Aduanas, importación sin agente"],
  COMEX_EXPORT_SIN_AGENTE_MAX_USD_CENTS: [200_000, "Compendio de Normas Aduaneras, exportación sin agente"],
  IDPC_PROPYME_TASA_PPM: [125_000, "Ley sobre Impuesto a la Renta, artículo 14 D, tasa transitoria"],
  INCENTIVO_14E_TASA_PPM: [500_000, "Ley sobre Impuesto a la Renta, artículo 14 E"],
  INCENTIVO_14E_TOPE_UF_E4: [50_000_000, "Ley sobre Impuesto a la Renta, artículo 14 E, tope"],
};

export function ruleValue(code: string) {
  const rule = VALUES[code];
  return rule ? { value: rule[0], source: `${PACKAGE} · ${rule[1]}` } : null;
}
