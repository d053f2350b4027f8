/*
 * Draws a settings page of two tabs, each with its own render function: one passes the tools it
 * receives on to a panel, the other ignores them.
 */
import { Box } from '@mantine/core';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import { UnitsFormatsPanel } from '#ui/settings/UnitsFormatsPanel';

export function SettingsExample() {
  return (
    <Box component="main" p="lg">
      <SettingsTabs
        tabs={[
          {
            id: 'clinical',
            label: 'Clinical preferences',
            render: tools => <UnitsFormatsPanel {...tools} />,
          },
          { id: 'about', label: 'About', render: () => 'Nothing to set here.' },
        ]}
      />
    </Box>
  );
}
