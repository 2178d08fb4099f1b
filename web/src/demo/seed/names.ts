// Nobody here exists.

const list = (text: string) => text.trim().split(/\s*[|\n]\s*/);

export const CUSTOMERS = list(`
  Constructora Muro Imaginario Ltda | Amanda Brocha | Inmobiliaria Castillo de Naipes S.A. | Benito Serrucho
  Carmela Tuerca | Colegio La Pizarra Inventada | Damián Formón | Elvira Huincha | Maestranza Sin Apuro SpA
  Fermín Alicate | Gracia Bisagra | Municipalidad de Villa Ejemplo | Horacio Cincel | Inés Espátula
  Club Deportivo Los Supuestos | Jacinto Tarugo | Lucrecia Lija | Pinturas Color de Sueño Ltda | Matías Rodillo
  Nélida Escuadra | Empresa de Aseo La Burbuja | Olegario Remache | Paloma Carretilla | Jardines de Ninguna Parte SpA
  Quintín Plomada | Rosaura Arandela | Constructora Piso de Nube | Serafín Badilejo | Teodora Manguera
  Eléctrica Chispa Ficticia Ltda | Ulises Tornillo | Valentina Llana | Wenceslao Chuzo | Ximena Garlopa | Zacarías Perno
`);

export const ACTIVITIES = list(`
  Construcción de edificios | Terminaciones y remodelación | Administración de inmuebles | Educación
  Mantención de áreas verdes | Instalaciones eléctricas
`);

export const STREETS = list(`
  Calle Inventada | Avenida del Ejemplo | Pasaje Los Supuestos | Camino Imaginario
  Calle de la Maqueta | Avenida Ficticia
`);

export const COMMUNES = list("Santiago | Ñuñoa | Maipú | La Florida | Providencia | San Miguel | Recoleta");

export const SUPPLIERS = list(`
  Áridos y Cementos de Mentira Ltda | Herramientas del Cuento SpA | Pinturas Arcoíris Inventado S.A.
  Distribuidora Eléctrica Ficticia SpA | Fijaciones El Tornillo Suelto Ltda
`);

export const CARRIERS = list("Correo Tortuga Veloz | Fletes El Cometa | Reparto propio | Encomiendas La Paloma");

/** Services have no stock. That of cable and bulbs is without what an import brings. */
type Row = [sku: string, name: string, unit: string, price: number, cost: number, stock?: number, least?: number];

export const PRODUCTS: Record<string, Row[]> = {
  "Herramientas eléctricas": [
    ["TAL-18V", "Taladro inalámbrico 18 V", "un", 58_815, 36_500, 14, 5],
    ["ESM-115", "Esmeril angular 115 mm", "un", 33_605, 20_900, 9, 4],
    ["SIE-CIR", "Sierra circular 1.400 W", "un", 67_218, 43_800, 3, 3],
    ["LIJ-ORB", "Lijadora orbital 240 W", "un", 29_403, 18_200, 7, 3],
    ["ROT-800", "Rotomartillo 800 W", "un", 84_025, 55_400, 2, 2],
  ],
  "Herramientas manuales": [
    ["MAR-16", "Martillo carpintero 16 oz", "un", 7_555, 4_100, 32, 10],
    ["ATO-SET", "Juego de atornilladores, 6 piezas", "un", 10_916, 5_900, 21, 8],
    ["HUI-5", "Huincha de medir 5 m", "un", 4_193, 2_150, 45, 12],
    ["ALI-8", "Alicate universal 8 pulgadas", "un", 6_714, 3_700, 6, 8],
    ["ESC-5", "Escalera de aluminio, 5 peldaños", "un", 42_008, 26_300, 4, 3],
  ],
  Construcción: [
    ["CEM-25", "Cemento 25 kg", "saco", 4_613, 3_350, 180, 60],
    ["ARE-M3", "Arena gruesa", "m³", 21_000, 14_500, 18, 6],
    ["YES-25", "Yeso 25 kg", "saco", 6_714, 4_600, 54, 20],
  ],
  Pinturas: [
    ["LAT-BLA", "Látex blanco, galón", "un", 15_958, 9_800, 38, 15],
    ["ESM-AGU", "Esmalte al agua, galón", "un", 22_681, 14_300, 11, 12],
    ["BRO-3", "Brocha 3 pulgadas", "un", 2_933, 1_400, 76, 20],
    ["ROD-23", "Rodillo 23 cm", "un", 4_193, 2_200, 41, 15],
    ["BAR-MAR", "Barniz marino, litro", "un", 8_395, 5_250, 16, 10],
  ],
  "Fijaciones y adhesivos": [
    ["TOR-VOL", "Tornillo para yeso cartón, 500 unidades", "caja", 5_874, 3_300, 48, 20],
    ["CLA-3", "Clavo corriente 3 pulgadas", "kg", 2_092, 1_250, 95, 40],
    ["TAR-8", "Tarugo 8 mm, 100 unidades", "bolsa", 1_672, 780, 120, 30],
    ["SIL-TRA", "Silicona transparente 300 ml", "un", 3_353, 1_850, 64, 20],
    ["ADH-MON", "Adhesivo de montaje", "un", 4_613, 2_700, 27, 12],
  ],
  "Electricidad e iluminación": [
    ["ENC-DOB", "Enchufe doble 10 A", "un", 3_353, 1_750, 88, 25],
    ["INT-SIM", "Interruptor simple", "un", 2_513, 1_280, 92, 25],
    ["AUT-16", "Interruptor automático 16 A", "un", 5_454, 3_100, 57, 15],
    ["CAB-25", "Cable eléctrico 2,5 mm²", "m", 580, 330, 40, 200],
    ["AMP-LED", "Ampolleta LED 9 W", "un", 1_672, 720, 120, 60],
    ["FOC-LED", "Foco LED exterior 50 W", "un", 12_597, 6_900, 12, 10],
  ],
  Seguridad: [
    ["GUA-NIT", "Guantes de nitrilo", "par", 1_672, 760, 140, 40],
    ["LEN-SEG", "Lentes de seguridad", "un", 2_513, 1_150, 52, 15],
    ["CAS-SEG", "Casco de seguridad", "un", 5_874, 3_400, 19, 8],
  ],
  "Jardín y gasfitería": [
    ["MAN-15", "Manguera de riego 15 m", "un", 12_597, 7_600, 13, 6],
    ["LLA-PAS", "Llave de paso 1/2 pulgada", "un", 5_034, 2_850, 34, 12],
    ["PAL-PUN", "Pala punta de huevo", "un", 9_235, 5_500, 5, 6],
    ["CAR-90", "Carretilla 90 litros", "un", 46_210, 31_900, 6, 2],
  ],
  Servicios: [
    ["SRV-INS", "Instalación a domicilio", "hora", 18_000, 0],
    ["SRV-COR", "Corte de madera a medida", "un", 1_000, 0],
  ],
};
