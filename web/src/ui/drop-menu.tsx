import { type ComponentProps, type ReactNode, useId, useRef } from "react";

interface DropMenuProps extends ComponentProps<"button"> {
  /** What the button shows. */
  face: ReactNode;
}

/** A button and the panel that drops from it; a click anywhere, or Escape, closes it. */
export function DropMenu({ face, children, ...rest }: DropMenuProps) {
  const id = useId();
  const button = useRef<HTMLButtonElement>(null);
  const panel = useRef<HTMLDivElement>(null);

  function place() {
    const { left, right, bottom } = button.current!.getBoundingClientRect();
    const atRight = left > innerWidth / 2;
    Object.assign(panel.current!.style, {
      top: `${bottom + 6}px`,
      left: atRight ? "auto" : `${left}px`,
      right: atRight ? `${innerWidth - right}px` : "auto",
    });
  }
  return (
    <>
      <button ref={button} type="button" popoverTarget={id} aria-haspopup="true" {...rest}>
        {face}
      </button>
      <div
        ref={panel}
        id={id}
        popover="auto"
        className="dropped drop-menu"
        onBeforeToggle={place}
        onToggle={() => panel.current?.querySelector<HTMLElement>("a, button")?.focus()}
        onClick={() => panel.current?.hidePopover()}
      >
        {children}
      </div>
    </>
  );
}
