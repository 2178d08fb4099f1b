import { type UiPrefs, usePrefs } from "../core/prefs";

export const THEME_CHOICES: { value: UiPrefs["theme"]; label: string }[] = [
  { value: "sistema", label: "Igual que el sistema" },
  { value: "claro", label: "Claro" },
  { value: "oscuro", label: "Oscuro" },
];

/** The themes as small windows. */
export function ThemePicker() {
  const { prefs, setPrefs } = usePrefs();
  return (
    <div className="themes" role="radiogroup" aria-label="Tema">
      {THEME_CHOICES.map(({ value, label }) => (
        <label key={value}>
          <input
            type="radio"
            name="theme"
            checked={value === prefs.theme}
            onChange={() => setPrefs({ theme: value })}
          />
          <span className={`theme-window ${value}`} aria-hidden>
            <i />
            <i />
            <i />
          </span>
          {label}
        </label>
      ))}
    </div>
  );
}
