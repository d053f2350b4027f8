import { Alert, Button, Group, Text } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { asText, isRecord } from '#core/kit/answers';

/** Texts that only repeat that it was refused. */
const SAYS_NOTHING = /access denied|permission to access the system/i;

interface AccessRefusedNoticeProps {
  error: unknown;
  /** What is refused: "part of the roster". */
  what?: string;
  onRetry?: () => void;
}

/** Not allowed is no failure: trying again helps nobody, asking an administrator does. */
export function AccessRefusedNotice({ error, what = 'this', onRetry }: AccessRefusedNoticeProps) {
  const { forbiddenMessage, message } = isRecord(error) ? error : {};
  const said = asText(forbiddenMessage) || asText(message);
  return (
    <Alert
      role="status"
      color="gray"
      icon={<IconLock size={18} />}
      title={`You do not have access to ${what}.`}
      mb="md"
    >
      <Group justify="space-between" gap="sm">
        <Text size="sm">
          {said && !SAYS_NOTHING.test(said)
            ? said
            : 'Your role does not include it. Ask an administrator if you think it should.'}
        </Text>
        {onRetry && (
          <Button size="xs" variant="default" onClick={onRetry}>
            Try again
          </Button>
        )}
      </Group>
    </Alert>
  );
}
