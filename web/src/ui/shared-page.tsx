import type { ReactNode } from "react";
import { type SharedScreen, useAreas } from "../core/area";
import { usePrefs } from "../core/prefs";
import { useSession } from "../core/session";
import { useLoad } from "./hooks";
import { ListPage } from "./pages";

interface SharedPageProps {
  screen: SharedScreen;
  title: string;
  subtitle?: string;
  /** Beside those of the open tab. */
  actions?: ReactNode;
}

/** A page whose tabs are brought by several areas. */
export function SharedPage({ screen, actions, ...header }: SharedPageProps) {
  const { can } = useSession();
  const { term } = usePrefs();
  const brought = useAreas().flatMap(area => area.screens?.[screen] ?? []);
  const tabs = brought
    .flatMap(({ tabs }) => tabs)
    .filter(({ right }) => !right || can(right))
    .sort((a, b) => a.order - b.order);
  const counts = useLoad<Record<string, number>>(async () => {
    const counting = brought.filter(set => set.tabs.some(tab => tabs.includes(tab)));
    return Object.assign({}, ...(await Promise.all(counting.map(({ counts }) => counts?.().catch(() => null)))));
  }, []);
  const open = (value: string) => tabs.find(tab => tab.value === value);

  return (
    <ListPage
      {...header}
      tabs={tabs.map(({ value, label }) => ({
        value,
        label: typeof label === "string" ? label : term(label.term),
        count: counts.data?.[value],
      }))}
      actions={value => {
        const Actions = open(value)?.Actions;
        return (
          <>
            {Actions && <Actions />}
            {actions}
          </>
        );
      }}
    >
      {value => {
        const Content = open(value)?.Content;
        return Content && <Content changed={counts.reload} />;
      }}
    </ListPage>
  );
}
