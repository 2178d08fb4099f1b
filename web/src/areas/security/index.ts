import { ShieldCheck, Users } from "lucide-react";
import type { Area } from "../../core/area";
import { onDemand } from "../../core/on-demand";

export default {
  settings: [
    {
      id: "usuarios",
      label: "Usuarios y roles",
      icon: Users,
      words: "permisos contraseña clave",
      Page: onDemand(() => import("./users")),
    },
    {
      id: "seguridad",
      label: "Seguridad y auditoría",
      icon: ShieldCheck,
      words: "bloqueo registro actividad",
      Page: onDemand(() => import("./security")),
    },
  ],
} satisfies Area;
