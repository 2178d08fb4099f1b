import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  screens: {
    dinero: {
      tabs: [
        {
          value: "conciliacion",
          order: 30,
          label: "Conciliación bancaria",
          words: "conciliar cartola banco cuadrar",
          Content: onDemand(() => import("./reconciliation")),
        },
      ],
    },
  },
} satisfies Area;
