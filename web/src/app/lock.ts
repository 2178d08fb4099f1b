import { useEffect, useEffectEvent } from "react";

/** Counts by the clock on the wall, since timers stand still while a computer sleeps. */
export class IdleClock {
  private last: number;

  constructor(
    private limit: number,
    private now = Date.now,
  ) {
    this.last = now();
  }

  /** Milliseconds until the lock; 0 when it is due. */
  left() {
    this.last = Math.min(this.last, this.now()); // the clock was set back
    return Math.max(0, this.last + this.limit - this.now());
  }

  /** Input keeps the screen open, unless it comes too late. */
  input() {
    if (this.left() > 0) this.last = this.now();
  }
}

const INPUT = ["mousemove", "mousedown", "keydown", "wheel", "touchstart"];

/** Calls `lock` after `minutes` without input; 0 never locks. */
export function useIdleLock(minutes: number, lock: () => void) {
  const due = useEffectEvent(lock);
  useEffect(() => {
    if (minutes === 0) return;
    const clock = new IdleClock(minutes * 60_000);
    let timer: number;

    function check() {
      clearTimeout(timer);
      if (clock.left() === 0) due();
      else timer = window.setTimeout(check, clock.left());
    }
    function input(event: Event) {
      clock.input();
      if (clock.left() > 0) return;
      event.preventDefault(); // or the key would be typed into the password
      event.stopImmediatePropagation();
      check();
    }

    check();
    INPUT.forEach(name => window.addEventListener(name, input, { capture: true, passive: name !== "keydown" }));
    return () => {
      clearTimeout(timer);
      INPUT.forEach(name => window.removeEventListener(name, input, { capture: true }));
    };
  }, [minutes]);
}
