/*
 * Puts the less frequent roster actions behind one button, each with a label and a hint, and
 * disables that button when the caller passes no entries.
 */
import { Button, Menu } from '@mantine/core';

export interface MoreEntry {
  /**
   * Must be unique among the entries, since React tells the menu items apart by it.
   */
  key: string;
  label: string;
  hint: string;
  onClick: () => void;
}

/** What is done to a roster now and then. */
export function RosterMoreMenu({ entries }: { entries: readonly MoreEntry[] }) {
  return (
    <Menu position="bottom-end" width={300} withinPortal>
      <Menu.Target>
        <Button variant="default" disabled={entries.length === 0}>
          More ▾
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {entries.map(({ key, label, hint, onClick }) => (
          <Menu.Item key={key} onClick={onClick}>
            <b>{label}</b>
            <div className="rb-hint">{hint}</div>
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  );
}
