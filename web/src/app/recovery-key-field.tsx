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
      {...props}
    />
  );
}
