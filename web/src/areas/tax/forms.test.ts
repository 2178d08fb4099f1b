import { expect, test } from "vitest";
import f22Cases from "../../../../tests/cases/f22.json";
import f29Cases from "../../../../tests/cases/f29.json";
import rcvCases from "../../../../tests/cases/rcv.json";
import type { F22View, F29Result } from "../../base/api";
import { drawnCases } from "../../base/drawn-cases";
import { draftF22, type F22Facts, noF22Inputs, redraftF22 } from "./f22";
import { calculateF29, type F29CalcInput } from "./f29";
import { decodeRegister, parseRcv } from "./rcv";

/** The cases worked by hand leave out what is 0 or missing. */
function filled<Whole>(blank: Whole, given: object): Whole {
  const members = Object.entries(given).map(([key, value]) => {
    const inner = blank[key as keyof Whole];
    return [key, inner?.constructor === Object ? filled(inner, value) : value];
  });
  return { ...blank, ...Object.fromEntries(members) };
}

function expectAsWorked(result: F29Result, worked: { name: string; codes: object; notes: string[] }) {
  expect(Object.fromEntries(Object.entries(result.codes).filter(([, amount]) => amount)), worked.name).toEqual(
    worked.codes,
  );
  const notes = result.notes.map(({ severity, code, text }, place) =>
    `${severity} ${code ?? "-"} ${text}`.slice(0, worked.notes[place]?.length),
  );
  expect(notes, worked.name).toEqual(worked.notes);
}

function readOrRefusal(text: string) {
  try {
    return parseRcv(text);
  } catch (refusal) {
    return (refusal as Error).message;
  }
}

test("the F29 as worked by hand", () => {
  const blank = {
    count: 1,
    exempt_minor: 0,
    net_minor: 0,
    tax_minor: 0,
    tax_non_rec_minor: 0,
    common_use_tax_minor: 0,
  };
  for (const worked of f29Cases) {
    const { docs = [], manual = {}, common_use_ppm = null, ppm, remnant } = worked.input as Partial<F29CalcInput>;
    const input = {
      docs: docs.map(doc => ({ ...blank, ...doc })),
      manual,
      common_use_ppm,
      ppm: { ppm_rate_ppm: null, ppm_base_override: null, ppm_credit: 0, ppm_loss: false, ...ppm },
      remnant: remnant ? { ...remnant, utm_decimals: remnant.utm_decimals ?? null } : null,
    };
    expectAsWorked(calculateF29(input), worked);
  }
});

test("the F22 as worked by hand", () => {
  const blank = { regime: "14d3", inputs: noF22Inputs(), checks: [] as F22Facts["checks"] } as F22Facts;
  for (const worked of f22Cases) expectAsWorked(draftF22(filled(blank, worked.input)).result, worked);
});

test("registers as read by hand", () => {
  for (const { name, text, refused, rows, skipped } of rcvCases) {
    if (refused) expect(readOrRefusal(text), name).toBe(refused);
    else expect(parseRcv(text), name).toMatchObject({ rows, skipped });
  }
});

test("drawn months, years and registers come out as in the program", async () => {
  for (const { input, result } of await drawnCases<F29CalcInput, F29Result>("f29"))
    expect(calculateF29(input), JSON.stringify(input)).toEqual(result);
  for (const { input, result } of await drawnCases<F22Facts, F22View>("f22"))
    expect(draftF22(input), JSON.stringify(input)).toEqual(result);
  for (const { input, result } of await drawnCases<string, unknown>("rcv"))
    expect(readOrRefusal(input), JSON.stringify(input)).toEqual(result);
});

test("what is shown while the user types is what saving it gives", async () => {
  const years = await drawnCases<F22Facts, F22View>("f22");
  for (const [place, { input, result }] of years.entries()) {
    const savedBefore = draftF22({ ...input, inputs: years.at(place - 1)!.input.inputs });
    expect(redraftF22(savedBefore, input.inputs).result).toEqual(result.result);
  }
});

test("a register that a spreadsheet saved in Windows-1252 reads like its twin", () => {
  const text = "Tipo Doc;Razón Social;Monto Neto\n33;Viña Ñuble;100";
  expect(decodeRegister(Uint8Array.from(text, letter => letter.charCodeAt(0)))).toBe(text);
  expect(decodeRegister(new TextEncoder().encode(text))).toBe(text);
});
