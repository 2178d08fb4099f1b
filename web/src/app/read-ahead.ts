import { present } from "../base";
import type { Right } from "../base/api";
import type { Area } from "../core/area";
import { backend, SCREEN_FIRST_MS } from "../core/backend";

/** What was read once is decrypted, so that the pages that read most open as fast the first time. */
export function readAhead(areas: readonly Area[], can: (right: Right) => boolean) {
  const waiting =
    backend.kind === "desktop" ? present(areas.map(area => area.ahead)).filter(one => can(one.right)) : [];
  let timer = 0;
  const next = () => {
    const first = waiting.shift();
    if (first) timer = window.setTimeout(() => first.read().then(next, next), SCREEN_FIRST_MS);
  };
  next();
  return () => {
    waiting.length = 0;
    clearTimeout(timer);
  };
}
