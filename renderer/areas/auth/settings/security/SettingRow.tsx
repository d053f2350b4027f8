import { Switch } from '@mantine/core';
import type { ReactNode } from 'react';

interface SettingRowProps {
  label: string;
  detail: ReactNode;
  /** At the right: a switch, a button. */
  children: ReactNode;
}

/** One setting: what it is, what it does, and its control. */
export const SettingRow = ({ label, detail, children }: SettingRowProps) => (
  <div className="us-row">
    <div>
      <strong>{label}</strong>
      <small>{detail}</small>
    </div>
    {children}
  </div>
);

interface SwitchRowProps {
  label: string;
  detail: string;
  /** What it does not do so far. */
  yet?: string;
  /** What the switch is called where its row is not seen. */
  name: string;
  on: boolean;
  disabled?: boolean;
  onChange: (on: boolean) => void;
}

export const SwitchRow = ({ label, detail, yet, name, on, disabled, onChange }: SwitchRowProps) => (
  <SettingRow
    label={label}
    detail={
      <>
        {detail}
        {yet && <em>{yet}</em>}
      </>
    }
  >
    <Switch
      aria-label={name}
      checked={on}
      disabled={disabled}
      onChange={event => onChange(event.currentTarget.checked)}
    />
  </SettingRow>
);
