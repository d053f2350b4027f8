/*
 * Gathers the ways to tell a user something: toasts raised by buttons, a callout, empty states and
 * loading skeletons. The toasts are called as plain functions from click handlers, so the
 * component holds no state for them.
 */
import { Button, Group, Paper, SimpleGrid, Stack } from '@mantine/core';
import { AiInsightCallout } from '#ui/feedback/AiInsightCallout';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Skeleton, SkeletonRepeat } from '#ui/feedback/Skeleton';
import { Toast } from '#ui/feedback/Toast';

/**
 * Only the error toast passes a second argument, 6000. Skeleton lines shrink by ten points a row:
 * with an index from 0, the four rows are 80, 70, 60 and 50% wide. A ninth row would come to 0%,
 * so a longer list needs a smaller step.
 */
export function FeedbackExample() {
  return (
    <Stack p="lg">
      <Group>
        <Button onClick={() => Toast.success('Payment recorded.')}>Success</Button>
        <Button onClick={() => Toast.error('The bed is taken. Choose another one.', 6000)}>Error</Button>
        <Button onClick={() => Toast.warning('Stock is low.')}>Warning</Button>
        <Button onClick={() => Toast.info('A new result has arrived.')}>Information</Button>
      </Group>
      <AiInsightCallout
        title="AI Match Note"
        text="Same date of birth and phone; the surnames sound alike."
      />
      <SimpleGrid cols={3}>
        <Paper withBorder>
          <EmptyState
            type="appointments"
            title="No appointments today"
            description="Walk-in patients appear here too."
            action={{ label: 'Book appointment', onClick: () => Toast.info('Booking opens.') }}
          />
        </Paper>
        <Paper withBorder>
          <EmptyState type="search" title="Nothing matches" size="small" />
        </Paper>
        <Paper withBorder p="md">
          <SkeletonRepeat count={4}>
            {index => (
              <Group wrap="nowrap" mb="sm">
                <Skeleton variant="avatar" />
                <Skeleton width={`${80 - index * 10}%`} />
              </Group>
            )}
          </SkeletonRepeat>
        </Paper>
      </SimpleGrid>
    </Stack>
  );
}
