import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { DemoStrip } from "./demo-strip";
import symbol from "./simbolo.svg";

/** A card in the middle of the window, for what comes before the frame. */
export function StartPage({
  icon: Icon,
  title,
  wide,
  children,
}: {
  icon?: LucideIcon;
  title: string;
  wide?: boolean;
  children: ReactNode;
}) {
  return (
    <main className="start">
      <DemoStrip />
      <section className={wide ? "start-card wide" : "start-card"}>
        <header>
          {Icon ? (
            <span className="icon-tile">
              <Icon size={26} aria-hidden />
            </span>
          ) : (
            <img src={symbol} width={56} height={56} alt="" />
          )}
          <h1>{title}</h1>
        </header>
        {children}
      </section>
    </main>
  );
}
