import { Pencil, Plus, TicketPercent, Trash2 } from "lucide-react";
import { useState } from "react";
import { formatDate, formatMoney } from "../../base";
import type { PromotionEntry, PromotionStatus } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  EmptyState,
  FormDialog,
  IconButton,
  ListPage,
  Loaded,
  type Tone,
  useAction,
  useLoad,
  useToast,
} from "../../ui";
import { PromotionEditor } from "./editor";
import { PROMOTION_KINDS, packFigures, ruleText } from "./form";
import "./promotions.css";

const STATUSES: Record<PromotionStatus, { label: string; tone: Tone }> = {
  activa: { label: "Activa", tone: "success" },
  programada: { label: "Programada", tone: "info" },
  pausada: { label: "Pausada", tone: "neutral" },
  vencida: { label: "Vencida", tone: "warning" },
};

const SUBTITLE =
  "Packs, descuentos por cantidad, lleva X paga Y y precios para clientes. Se aplican al vender con un clic.";

type Tab = "" | "activa" | "programada" | "otras";
const tabOf = ({ status }: PromotionEntry): Tab => (status === "activa" || status === "programada" ? status : "otras");

export default function PromotionsPage() {
  const promotions = useLoad(() => call("promotions", {}), []);
  return <Loaded from={promotions}>{all => <PromotionList all={all} onChange={promotions.set} />}</Loaded>;
}

interface PromotionListProps {
  all: PromotionEntry[];
  /** Every change is answered with the whole list. */
  onChange(all: PromotionEntry[]): void;
}

function PromotionList({ all, onChange }: PromotionListProps) {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const [editing, setEditing] = useState<PromotionEntry | null>(null);
  const [deleting, setDeleting] = useState<PromotionEntry | null>(null);
  const count = (tab: Tab) => all.filter(promotion => tabOf(promotion) === tab).length;
  const add = (label: string) =>
    can("productos.editar") && (
      <Button icon={Plus} onClick={() => setQuery({ nueva: "1" })}>
        {label}
      </Button>
    );

  return (
    <ListPage<Tab>
      title="Descuentos y promociones"
      subtitle={SUBTITLE}
      actions={add("Nueva promoción")}
      param="ver"
      tabs={[
        { value: "", label: "Todas", count: all.length },
        { value: "activa", label: "Activas", count: count("activa") },
        { value: "programada", label: "Programadas", count: count("programada") },
        { value: "otras", label: "Pausadas y vencidas", count: count("otras") },
      ]}
    >
      {tab => {
        const shown = tab ? all.filter(promotion => tabOf(promotion) === tab) : all;
        return (
          <>
            <p className="muted">
              Al vender, ORVANE muestra qué promociones calzan y las aplica como descuento por línea. Si varias tocan el
              mismo producto, usa la de mayor ahorro (no se suman). Marca a tus clientes preferenciales en su ficha.
            </p>
            {shown.length === 0 ? (
              <EmptyState
                icon={TicketPercent}
                title={all.length ? "Sin promociones en esta vista" : "Aún no tienes promociones"}
                action={all.length === 0 && add("Crear la primera")}
                text={
                  "Por ejemplo: dos productos a un precio especial, " +
                  "10 % llevando 12 unidades o 5 % para tus clientes preferenciales."
                }
              />
            ) : (
              <div className="promotions">
                {shown.map(promotion => (
                  <PromotionCard
                    key={promotion.uid}
                    promotion={promotion}
                    onChange={onChange}
                    onEdit={() => setEditing(promotion)}
                    onDelete={() => setDeleting(promotion)}
                  />
                ))}
              </div>
            )}
            {editing && <PromotionEditor promotion={editing} onSaved={onChange} onClose={() => setEditing(null)} />}
            {query.nueva && <PromotionEditor onSaved={onChange} onClose={() => setQuery({ nueva: null })} />}
            {deleting && <DeleteDialog promotion={deleting} onChange={onChange} onClose={() => setDeleting(null)} />}
          </>
        );
      }}
    </ListPage>
  );
}

interface PromotionCardProps {
  promotion: PromotionEntry;
  onChange(all: PromotionEntry[]): void;
  onEdit(): void;
  onDelete(): void;
}

function PromotionCard({ promotion, onChange, onEdit, onDelete }: PromotionCardProps) {
  const { can } = useSession();
  const { uid, name, kind, status, active } = promotion;
  const { label, icon: Icon } = PROMOTION_KINDS[kind];
  const turn = useAction(async () => onChange(await call("set_promotion_active", { uid, active: !active })), {
    done: active ? "Promoción pausada." : "Promoción activada.",
    errorAsToast: true,
  });
  return (
    <section className="card promotion">
      <div className="promotion-head">
        <span className="icon-tile">
          <Icon size={19} aria-hidden />
        </span>
        <span className="two-lines grow">
          <strong>{name}</strong>
          <small className="muted">{label}</small>
        </span>
        <Badge tone={STATUSES[status].tone}>{STATUSES[status].label}</Badge>
      </div>
      <p>{ruleText(promotion)}</p>
      {kind === "pack" && <PackFigures promotion={promotion} />}
      <footer className="line">
        <small className="muted grow">{datesText(promotion)}</small>
        {can("productos.editar") && (
          <>
            <Button variant="ghost" size="sm" disabled={turn.busy} onClick={turn.run}>
              {active ? "Pausar" : "Activar"}
            </Button>
            <Button variant="ghost" size="sm" icon={Pencil} onClick={onEdit}>
              Editar
            </Button>
            <IconButton icon={Trash2} label={`Eliminar ${name}`} onClick={onDelete} />
          </>
        )}
      </footer>
    </section>
  );
}

function datesText({ starts_on, ends_on }: PromotionEntry) {
  if (!starts_on) return ends_on ? `Hasta ${formatDate(ends_on)}` : "Sin fecha de término";
  return `Desde ${formatDate(starts_on)}${ends_on ? ` hasta ${formatDate(ends_on)}` : ", sin término"}`;
}

function PackFigures({ promotion: { products, rule } }: { promotion: PromotionEntry }) {
  const { regular, promo, cost } = packFigures(products, rule.pack_price_minor, rule.pct_ppm);
  if (!products.length) return null;
  return (
    <p className="small muted">
      Precio normal {formatMoney(regular)} → pack {formatMoney(promo)} · ahorro {formatMoney(regular - promo)}
      {cost > 0 && ` · margen ${formatMoney(promo - cost)}`}
      {cost > promo && <span className="text-danger"> El pack queda bajo el costo.</span>}
    </p>
  );
}

interface DeleteDialogProps {
  promotion: PromotionEntry;
  onChange(all: PromotionEntry[]): void;
  onClose(): void;
}

function DeleteDialog({ promotion: { uid, name }, onChange, onClose }: DeleteDialogProps) {
  const toast = useToast();
  return (
    <FormDialog
      size="sm"
      title="Eliminar promoción"
      action="Eliminar"
      busyAction="Eliminando…"
      danger
      onClose={onClose}
      onSave={async () => {
        onChange(await call("delete_promotion", { uid }));
        toast("success", "Promoción eliminada.");
        onClose();
      }}
    >
      <p>
        «{name}» deja de aplicarse. Las ventas ya hechas conservan su descuento. Si solo quieres detenerla un tiempo,
        usa «Pausar».
      </p>
    </FormDialog>
  );
}
