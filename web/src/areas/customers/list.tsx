import { UserPlus, Users } from "lucide-react";
import { formatRut, joined } from "../../base";
import type { CustomerSummary } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, type Columns, EmptyState, ListPage, SearchList, useLongList, withCount } from "../../ui";
import { CustomerDetail } from "./detail";
import { CustomerEditor } from "./editor";

const COLUMNS: Columns<CustomerSummary> = [
  { key: "name", header: "Nombre o razón social", width: "minmax(12rem, 1.3fr)", render: customer => customer.name },
  { key: "rut", header: "RUT", width: "8rem", render: customer => formatRut(customer.rut) },
  {
    key: "activity",
    header: "Giro o comuna",
    render: customer => joined(" · ", customer.business_activity, customer.commune) || "—",
  },
  { key: "email", header: "Correo", render: ({ email }) => (email ? <Email address={email} /> : "—") },
  { key: "phone", header: "Teléfono", width: "10.5rem", render: customer => customer.phone ?? "—" },
];

export default function CustomersPage() {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const search = useLongList((query, stretch) =>
    withCount(call("search_customers", { query, stretch }), call("count_customers", { query })),
  );
  const add = can("clientes.editar") && (
    <Button icon={UserPlus} onClick={() => navigate("/clientes?nuevo=1")}>
      Nuevo cliente
    </Button>
  );
  const close = () => setQuery({ ver: null, nuevo: null });

  return (
    <ListPage
      title="Clientes"
      subtitle="Busca sin importar tildes, por nombre, RUT (con o sin puntos) o correo."
      actions={add}
    >
      <SearchList
        search={search}
        searchLabel="Buscar clientes"
        placeholder="Ej. Pérez, 12.345 o gmail.com"
        label="Clientes"
        columns={COLUMNS}
        rowKey={customer => customer.uid}
        onOpen={customer => navigate(`/clientes?ver=${customer.uid}`)}
        empty={
          search.text.trim() ? (
            <EmptyState icon={Users} title="Sin coincidencias" />
          ) : (
            <EmptyState
              icon={Users}
              title="Aún no tienes clientes"
              action={
                can("clientes.editar") && <Button onClick={() => navigate("/clientes?nuevo=1")}>Agregar cliente</Button>
              }
            />
          )
        }
      />
      {query.nuevo && (
        <CustomerEditor
          onClose={close}
          onSaved={customer => {
            search.reload();
            setQuery({ nuevo: null, ver: customer.uid });
          }}
        />
      )}
      {query.ver && <CustomerDetail key={query.ver} uid={query.ver} onClose={close} onChanged={search.reload} />}
    </ListPage>
  );
}

/** Too long for its column, it breaks before the @. */
function Email({ address }: { address: string }) {
  const [name, ...host] = address.split(/(?=@)/);
  return (
    <>
      {name}
      <wbr />
      {host.join("")}
    </>
  );
}
