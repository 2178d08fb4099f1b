import { type ComponentType, useEffect, useState } from "react";

/**
 * A page that is read from the program when it is first shown: `onDemand(() => import("./editor"))`.
 * That takes a few milliseconds, and React's own `lazy` would show a spinner for 300.
 */
export function onDemand<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let Page: ComponentType<Props> | undefined;
  return function OnDemand(props: Props) {
    const [, redraw] = useState(0);
    useEffect(() => {
      if (Page) return;
      load().then(
        module => {
          Page = module.default;
          redraw(1);
        },
        error =>
          redraw(() => {
            throw error;
          }),
      );
    }, []);
    return Page ? <Page {...props} /> : null;
  };
}
