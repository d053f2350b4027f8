import { Group, Skeleton, Stack, VisuallyHidden } from '@mantine/core';

interface SkeletonRowsProps {
  rows?: number;
  /** Rows begin with a person. */
  people?: boolean;
}

const widths = [72, 58, 66, 50, 62, 70, 54];

/** Placeholder of a list. */
export function SkeletonRows({ rows = 5, people = false }: SkeletonRowsProps) {
  return (
    <Stack role="status" gap={people ? 20 : 16} p="md">
      <VisuallyHidden>Loading</VisuallyHidden>
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
        <Group key={row} gap="sm" wrap="nowrap">
          {people && <Skeleton circle height={32} width={32} />}
          <Skeleton height={12} width={`${widths[row % widths.length]}%`} />
        </Group>
      ))}
    </Stack>
  );
}
