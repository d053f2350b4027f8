import { Alert } from '@mantine/core';
import { IconCloudOff } from '@tabler/icons-react';
import { getIsNetworkAvailable } from '#core/offline/availability';

/** Work that is given away without a connection is nobody's until the other one hears of it. */
export function TellInPerson() {
  if (getIsNetworkAvailable()) return null;
  return (
    <Alert color="orange" icon={<IconCloudOff size={18} />} role="status" mb="md">
      There is no connection, so the new assignee hears of it later. Tell them yourself.
    </Alert>
  );
}
