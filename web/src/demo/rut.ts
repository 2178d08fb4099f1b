export function withCheckDigit(body: number) {
  const weighed = [...String(body)].reverse().reduce((total, digit, at) => total + Number(digit) * (2 + (at % 6)), 0);
  return `${body}-${"0K987654321"[weighed % 11]}`;
}

/** As it is stored, 12345678-5; null when it is none. */
export function readRut(typed: string) {
  const [, body, check] =
    typed
      .replace(/[.\s]/g, "")
      .toUpperCase()
      .match(/^(\d{1,8})-?([\dK])$/) ?? [];
  const rut = withCheckDigit(Number(body));
  return body && rut.endsWith(`-${check}`) ? rut : null;
}
