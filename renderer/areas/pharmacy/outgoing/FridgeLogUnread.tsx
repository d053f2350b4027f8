import { Alert, type AlertProps, Button } from '@mantine/core';
import { useExcursionLog } from './excursions';

/** Where batches are marked that lay too warm or too cold: without the log they all look as if none had. */
export function FridgeLogUnread({ mx }: Pick<AlertProps, 'mx'>) {
  const log = useExcursionLog();
  if (!log.onlyOwn && (log.data || !log.error)) return null;
  return (
    <Alert role="status" color="warning" p="xs" my="sm" mx={mx}>
      The log of the fridge could not be read: a batch that was too warm or too cold looks like any other
      here.{' '}
      <Button variant="subtle" size="compact-xs" onClick={log.reload} loading={log.refreshing}>
        Try again
      </Button>
    </Alert>
  );
}
