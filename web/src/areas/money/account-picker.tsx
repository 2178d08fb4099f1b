import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { SelectField, useLoad } from "../../ui";
import { accountName, activeAccounts, automaticAccount } from "./accounts";

interface AccountPickerProps {
  /** The uid of the chosen account; null leaves the choice to the program. */
  value: string | null;
  onChange(uid: string | null): void;
  /** The payment method's text, which the automatic account depends on. */
  method: string;
  label?: string;
}

/** Where money comes in or goes out. It shows nothing while there is nothing to choose. */
export const AccountPicker = (props: AccountPickerProps) =>
  useSession().can("dinero.ver") ? <Choice {...props} /> : null;

function Choice({ value, onChange, method, label = "Cuenta" }: AccountPickerProps) {
  const accounts = activeAccounts(useLoad(() => call("money_accounts", {}), []).data ?? []);
  if (accounts.length < 2) return null;
  return (
    <SelectField
      label={label}
      value={value ?? ""}
      onChange={uid => onChange(uid || null)}
      options={[
        { value: "", label: `Automática (${automaticAccount(accounts, method)?.name})` },
        ...accounts.map(account => ({ value: account.uid, label: accountName(account) })),
      ]}
    />
  );
}
