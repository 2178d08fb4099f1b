import { createContext, type ReactNode, useCallback, useContext, useLayoutEffect, useRef, useState } from "react";
import { type MessageTone, TONE_ICONS } from "./blocks";
import { classes } from "./controls";

type ShowToast = (tone: MessageTone, text: ReactNode) => void;
const ToastContext = createContext<ShowToast | null>(null);

/** `toast("success", "Copia guardada.")` */
export function useToast(): ShowToast {
  const toast = useContext(ToastContext);
  if (!toast) throw new Error("ToastProvider ausente");
  return toast;
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<{ id: number; tone: MessageTone; text: ReactNode }[]>([]);
  const nextId = useRef(0);
  const stack = useRef<HTMLDivElement>(null);

  const show = useCallback<ShowToast>((tone, text) => {
    const id = nextId.current++;
    setToasts(toasts => [...toasts, { id, tone, text }]);
    setTimeout(() => setToasts(toasts => toasts.filter(toast => toast.id !== id)), tone === "danger" ? 7000 : 4000);
  }, []);

  // Shown anew, the stack lies above a dialog that was opened meanwhile.
  const newest = toasts.at(-1)?.id;
  useLayoutEffect(() => {
    stack.current?.hidePopover();
    if (newest !== undefined) stack.current?.showPopover();
  }, [newest]);

  return (
    <ToastContext value={show}>
      {children}
      <div ref={stack} popover="manual" className="toasts no-print" aria-live="polite">
        {toasts.map(({ id, tone, text }) => {
          const Icon = TONE_ICONS[tone];
          return (
            <div key={id} className={classes("toast", tone)}>
              <Icon size={18} aria-hidden />
              {text}
            </div>
          );
        })}
      </div>
    </ToastContext>
  );
}
