import { part } from "./state";

/** The voided document in whose place each one stands. */
const corrections = part(() => ({ of: {} as Record<string, string | undefined> }));

export function takePlace(uid: string, voided: string) {
  corrections.of[uid] = voided;
}

/** Noted in its place, or in that of one that had taken it. */
export function takesPlaceOf(voided: string, uid: string) {
  for (let one = corrections.of[uid]; one; one = corrections.of[one]) if (one === voided) return true;
  return false;
}

export const correctedBy = (uid: string) => corrections.of[uid];
export const isCorrected = (uid: string) => Object.values(corrections.of).includes(uid);

/** The document with those that it corrects and that correct it. */
export function corrected(uid: string): string[] {
  const links = Object.entries(corrections.of);
  const all = [uid];
  for (const one of all)
    for (const [later, earlier] of links)
      for (const other of later === one ? [earlier!] : earlier === one ? [later] : [])
        if (!all.includes(other)) all.push(other);
  return all;
}
