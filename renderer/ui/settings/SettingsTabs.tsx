/*
 * Draws a strip of tabs, the panel of the active one and a shared footer. The active tab receives
 * `setBar` as `onBar` and publishes its change count and its save and discard handlers through it;
 * the footer appears while that count is above zero. Switching goes through `choose`, which may be
 * refused.
 */
import { Button, Tabs, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { counted } from '#core/display/counts';
import { mayLeave } from '../dialogs/unsaved';
import type { OnBar, SettingsBar } from './useSettingsBar';
import './settings.css';

export interface SettingsTab {
  id: string;
  label: string;
  /** Only `false` hides the tab. */
  visible?: boolean;
  render: (tools: { onBar: OnBar }) => ReactNode;
}

interface SettingsTabsProps {
  tabs: SettingsTab[];
  initialTab?: string;
}

/** A settings page: its tabs, and one footer for the unsaved changes of the active tab. */
export function SettingsTabs({ tabs, initialTab }: SettingsTabsProps) {
  const visible = tabs.filter(tab => tab.visible !== false);
  const [activeId, setActiveId] = useState(initialTab ?? visible[0]?.id);
  const [bar, setBar] = useState<SettingsBar | null>(null);
  // An `initialTab` that is hidden or unknown falls back to the first visible tab; with no visible
  // tab this is undefined and no panel is drawn.
  const active = visible.find(tab => tab.id === activeId) ?? visible[0];

  const choose = async (id: string | null) => {
    // The question comes last, so choosing the open tab again asks nothing. Nothing is dropped
    // before the answer: a refusal leaves tab, edits and footer as they were.
    if (!id || id === active?.id || !(await mayLeave())) return;
    setBar(null);
    setActiveId(id);
  };

  return (
    <div className="settings">
      <Tabs value={active?.id ?? null} onChange={choose} keepMounted={false}>
        <Tabs.List className="settings-strip">
          {visible.map(tab => (
            <Tabs.Tab key={tab.id} value={tab.id}>
              {tab.label}
            </Tabs.Tab>
          ))}
        </Tabs.List>
        {active && (
          <Tabs.Panel key={active.id} value={active.id} pt="lg">
            {active.render({ onBar: setBar })}
          </Tabs.Panel>
        )}
      </Tabs>
      {bar && bar.dirtyCount > 0 && (
        <section className="settings-footer" aria-label="Unsaved changes">
          <span className="settings-dot" />
          <Text role="status" size="sm" fw={500} flex={1}>
            {counted(bar.dirtyCount, 'unsaved change')}
          </Text>
          <Button variant="default" disabled={bar.saving} onClick={bar.onDiscard}>
            Discard
          </Button>
          <Button disabled={bar.saving} onClick={bar.onSave}>
            {bar.saving ? 'Saving…' : 'Save changes'}
          </Button>
        </section>
      )}
    </div>
  );
}
