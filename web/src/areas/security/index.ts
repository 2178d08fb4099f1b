import { ShieldCheck, Users } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  settings: [
    { id: "usuarios", label: "Usuarios y roles", icon: Users, Page: onDemand(() => import("./users")) },
    { id: "seguridad", label: "Seguridad y auditoría", icon: ShieldCheck, Page: onDemand(() => import("./security")) },
  ],
} satisfies Area;
