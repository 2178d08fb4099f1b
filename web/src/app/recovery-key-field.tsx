import { KeyRound } from "lucide-react";
import { TextField } from "../ui";

interface RecoveryKeyFieldProps {
  label?: string;
  value: string;
  onChange(text: string): void;
  autoFocus?: boolean;
}

export function RecoveryKeyField(props: RecoveryKeyFieldProps) {
  return (
    <TextField
      aria-label="Clave de recuperación"
      className="key-field"
      leading={<KeyRound size={16} />}
      spellCheck={false}
      hint={
        "Solo letras y números del 2 al 7: un 0 es la letra O, un 8 es B, un 1 es I o L. " +
        "Compara también 2 con Z, 5 con S, 6 con G."
      }
      {...props}
    />
  );
}
