import { Alert, List } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';

/** What nobody has done yet, before a step after which it can't be done any more. */
export const OpenThings = ({ of: open }: { of: readonly string[] }) =>
  open.length > 0 && (
    <Alert color="yellow" icon={<IconAlertTriangle size={18} />} title="Still open" mb="md">
      <List size="sm">
        {open.map(each => (
          <List.Item key={each}>{each}</List.Item>
        ))}
      </List>
    </Alert>
  );
