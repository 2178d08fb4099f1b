import { formatRut, joined } from "../../base";
import type { Receiver, SaleTerms } from "../../base/api";
import { Card, DetailList } from "../../ui";
import { type Paid, paymentText, referenceKindLabel, referenceText } from "./texts";

/** What was agreed with the sale: payment, outside documents, and who receives its own. */
export function DocumentConditions({ sale, terms }: { sale: Paid; terms: SaleTerms }) {
  const payment = paymentText(sale);
  if (!payment && terms.references.length === 0 && !terms.receiver) return null;
  return (
    <Card title="Condiciones del documento">
      <div className="stack">
        <DetailList
          items={[
            !!payment && { label: "Forma de pago", value: payment },
            ...terms.references.map(reference => ({
              label: referenceKindLabel(reference.kind),
              value: referenceText(reference),
            })),
          ]}
        />
        {terms.receiver && <ReceiverBox receiver={terms.receiver} />}
      </div>
    </Card>
  );
}

const ReceiverBox = ({ receiver }: { receiver: Receiver }) => (
  <div className="box">
    <strong>Receptor</strong>
    <div>{joined(" · ", receiver.name, receiver.rut && `RUT ${formatRut(receiver.rut)}`)}</div>
    {receiver.activity && <div>Giro: {receiver.activity}</div>}
    {(receiver.address || receiver.commune) && (
      <div>{joined(", ", receiver.address, receiver.commune, receiver.city, receiver.region)}</div>
    )}
    <div className="muted">{joined(" · ", receiver.contact, receiver.email, receiver.phone)}</div>
  </div>
);
