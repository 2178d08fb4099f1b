import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { errorText } from "../core/backend";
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

const SECONDS = { success: 4, info: 4, warning: 12, danger: 12 };

interface Toast {
  id: number;
  tone: MessageTone;
  text: ReactNode;
}

/** Toasts cover the page, so of good news only the last stays beside a new one. Bad news stays its time. */
function withRoom(toasts: Toast[]) {
  const isGood = ({ tone }: Toast) => tone === "success" || tone === "info";
  const lastGood = toasts.filter(isGood).at(-1);
  return toasts.filter(toast => !isGood(toast) || toast === lastGood);
}

let stack: HTMLElement | null = null;
const keepStack = (element: HTMLElement | null) => void (stack = element);

/** What is shown last lies on top: a dialog that opens calls this. */
export function raiseToasts() {
  stack?.hidePopover();
  if (stack?.hasChildNodes()) stack.showPopover();
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<Toast[]>([]);
  const nextId = useRef(0);

  const show = useCallback<ShowToast>((tone, text) => {
    const id = nextId.current++;
    setToasts(toasts => [...withRoom(toasts.filter(toast => toast.text !== text)), { id, tone, text }]);
    const leave = () => stack && setToasts(toasts => toasts.filter(toast => toast.id !== id)); // or the page has left
    setTimeout(leave, SECONDS[tone] * 1000);
  }, []);

  const newest = toasts.at(-1)?.id;
  useLayoutEffect(raiseToasts, [newest]);

  // Nothing fails in silence.
  useEffect(() => {
    const tell = ({ reason }: PromiseRejectionEvent) => show("danger", errorText(reason));
    addEventListener("unhandledrejection", tell);
    return () => removeEventListener("unhandledrejection", tell);
  }, [show]);

  return (
    <ToastContext value={show}>
      {children}
      <div ref={keepStack} popover="manual" className="toasts no-print" aria-live="polite">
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
