// As much of XML and HTML as a bank's table needs. Each step is linear, whatever the file holds.
import { MOST_PIECES, TOO_LARGE } from "./cells";

export interface Tag {
  attributes: string;
  content: string;
}

/** The elements of a name such as "row" or "td|th". One that is never closed ends where the next begins. */
export function elements(markup: string, name: string): Tag[] {
  const closing = new RegExp(`</(?:\\w{1,9}:)?(?:${name})>`, "i");
  const pieces = markup.split(new RegExp(`<(?:\\w{1,9}:)?(?:${name})(?=[\\s/>])`, "i"), MOST_PIECES + 1).slice(1);
  if (pieces.length === MOST_PIECES) throw new Error(TOO_LARGE);
  return pieces.map(piece => {
    const end = piece.indexOf(">");
    const content = piece[end - 1] === "/" ? "" : piece.slice(end + 1).split(closing, 1)[0]!;
    return { attributes: piece.slice(0, end), content };
  });
}

const ENTITIES = new Map(
  Object.entries({
    ...{ amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " ", deg: "°", ordm: "º" },
    ...{ aacute: "á", eacute: "é", iacute: "í", oacute: "ó", uacute: "ú", ntilde: "ñ", uuml: "ü" },
    ...{ Aacute: "Á", Eacute: "É", Iacute: "Í", Oacute: "Ó", Uacute: "Ú", Ntilde: "Ñ" },
  }),
);

const isCharacter = (code: number) => code > 0 && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff);

export const decodeEntities = (text: string) =>
  text.replace(/&(#?)(\w{1,8});/g, (written, numeric: string, name: string) => {
    if (!numeric) return ENTITIES.get(name) ?? written;
    const code = Number(`0${name}`); // 0241 or 0xF1
    return isCharacter(code) ? String.fromCodePoint(code) : written;
  });
