import { type RefObject, useLayoutEffect } from "react";

/** Keeps a popover under its field, or above it where there is no room, also inside a scrolling panel or a dialog. */
export function useDropdown(
  visible: boolean,
  field: RefObject<HTMLElement | null>,
  list: RefObject<HTMLElement | null>,
) {
  useLayoutEffect(() => {
    if (!visible) return;
    const anchor = field.current!;
    const popover = list.current!;
    const place = () => {
      const { top, bottom, left, width } = (anchor.closest(".input-box") ?? anchor).getBoundingClientRect();
      const { style, offsetHeight } = popover;
      const above = bottom + 4 + offsetHeight > innerHeight && top > offsetHeight;
      style.setProperty("--field-width", `${width}px`);
      Object.assign(style, { left: `${left}px`, top: `${above ? top - 4 - offsetHeight : bottom + 4}px` });
    };
    popover.showPopover();
    place();
    const resized = new ResizeObserver(place);
    // The page is watched too, since the sidebar opens and closes beside it.
    for (const part of [popover, anchor, anchor.closest("main") ?? anchor]) resized.observe(part);
    addEventListener("scroll", place, { capture: true, passive: true });
    addEventListener("resize", place);
    return () => {
      resized.disconnect();
      removeEventListener("scroll", place, { capture: true });
      removeEventListener("resize", place);
    };
  }, [visible, field, list]);
}
