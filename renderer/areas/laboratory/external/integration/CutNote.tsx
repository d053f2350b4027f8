import { Text } from '@mantine/core';
import type { Page } from '#core/kit/answers';

/** Said where the server gives a part of its list: what is missing here may still be there. */
export const CutNote = ({ of: { rows, total = 0 } }: { of: Page<unknown> }) =>
  total > rows.length && (
    <Text size="xs" c="gray.7" px="md" py={6} role="status">
      Only the newest {rows.length} of {total} are shown.
    </Text>
  );
