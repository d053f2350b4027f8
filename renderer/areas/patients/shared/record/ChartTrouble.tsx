import { Alert, Button, Group } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { capital } from '#core/kit/words';
import { getIsNetworkAvailable } from '#core/offline/availability';
import './record.css';

interface Source {
  error: unknown;
  data: unknown;
  refreshing: boolean;
  loading: boolean;
  reload: () => Promise<void>;
}

/** Says which parts of a view are missing, so that nobody takes the rest for everything. */
export function ChartTrouble({ of }: { of: readonly (readonly [name: string, source: Source])[] }) {
  const missing = of.filter(([, { error, data }]) => error && data === undefined);
  if (missing.length === 0) return null;
  const names = missing.map(([name]) => name);
  const sentence = new Intl.ListFormat('en').format(names);
  return (
    <Alert role="alert" color="warning" icon={<IconAlertTriangle size={16} />} p="xs" className="pd-trouble">
      <Group gap="xs" justify="space-between">
        <span>{capital(sentence)} could not be loaded.</span>
        <Button
          variant="default"
          size="compact-xs"
          loading={missing.some(([, source]) => source.loading || source.refreshing)}
          onClick={() => {
            for (const [, source] of missing) void source.reload();
          }}
        >
          Try again
        </Button>
      </Group>
    </Alert>
  );
}

/** Without a line and without a copy the chart can say nothing: whoever stands at the bed needs another way to know. */
export function NotOpenedHere({ of }: { of: readonly Source[] }) {
  if (getIsNetworkAvailable() || !of.every(({ error, data }) => error && data === undefined)) return null;
  return (
    <Alert role="alert" color="red" icon={<IconAlertTriangle size={16} />} mb="md">
      This record was not opened here before the connection was lost. Ask the patient about allergies and look
      at the paper chart.
    </Alert>
  );
}
