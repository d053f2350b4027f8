import { Button, NativeSelect, Text } from '@mantine/core';
import { IconFileText } from '@tabler/icons-react';
import { useSyncExternalStore } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import type { ReviewQueueItem } from '../../services/documentReviewRecord';
import { assignReviewer, type EligibleReviewer } from '../../services/documentReviewService';
import { readDraft, subscribeToDrafts } from '../drafts/deviceDrafts';
import type { ReviewQueue } from './useReviewQueue';

interface ReviewQueueCardProps extends ReviewQueue {
  onOpen: (item: ReviewQueueItem) => void;
}

/** Recognised papers that somebody has to check before they count. */
export function ReviewQueueCard({ queue, reviewers, onOpen }: ReviewQueueCardProps) {
  const assign = useAction(assignReviewer, {
    reload: queue,
    failed: 'The reviewer could not be changed.',
  });
  return (
    <PageCard title="Ready for review" count={queue.data?.length} flush>
      <ActionError of={assign} />
      {reviewers.error !== null && !reviewers.data && (
        <Text fz="sm" c="red.7" px="md" py="xs" role="alert">
          Could not load eligible reviewers.
        </Text>
      )}
      <Loaded
        from={queue}
        failed="Could not load documents ready for review."
        empty={<EmptyState type="documents" title="No documents wait for review" size="small" />}
      >
        {items => (
          <SteadyList className="du-queue ui-cards" aria-label="Documents ready for review">
            {items.map(item => (
              <QueueRow
                key={item.documentId}
                item={item}
                reviewers={reviewers.data ?? []}
                busy={assign.busy}
                onAssign={userId => assign.run(item.documentId, userId)}
                onOpen={() => onOpen(item)}
              />
            ))}
          </SteadyList>
        )}
      </Loaded>
    </PageCard>
  );
}

interface QueueRowProps {
  item: ReviewQueueItem;
  reviewers: readonly EligibleReviewer[];
  busy: boolean;
  onAssign: (userId: string) => void;
  onOpen: () => void;
}

function QueueRow({ item, reviewers, busy, onAssign, onOpen }: QueueRowProps) {
  const { documentId, fileName = 'Document', permissions, assignedReviewerId, assignedReviewerName } = item;
  const isUnsent = useSyncExternalStore(subscribeToDrafts, () => readDraft(documentId)?.dirty ?? false);
  const mayAssign = permissions.canAssign && !item.offline && reviewers.length > 0;
  return (
    <li>
      <IconFileText size={22} stroke={1.5} aria-hidden />
      <div className="du-queue-name">
        <Text fz="sm" fw={600} truncate title={fileName}>
          {fileName}
        </Text>
        <Text fz="xs" c="dimmed" component="div">
          {assignedReviewerName ? `Reviewer: ${assignedReviewerName}` : 'No reviewer yet'}
          {isUnsent && <Tag color="warning">Unsent edits</Tag>}
          {item.offline && <Tag>On this device</Tag>}
        </Text>
      </div>
      {mayAssign && (
        <NativeSelect
          aria-label={`Reviewer of ${fileName}`}
          size="xs"
          w={150}
          disabled={busy}
          value={assignedReviewerId ?? ''}
          data={[
            ...(assignedReviewerId ? [] : [{ value: '', label: 'Choose a reviewer' }]),
            ...reviewers.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={event => event.currentTarget.value && onAssign(event.currentTarget.value)}
        />
      )}
      <Button
        size="compact-sm"
        variant={permissions.canEdit ? 'filled' : 'default'}
        aria-label={`${permissions.canEdit ? 'Review' : 'View the review of'} ${fileName}`}
        onClick={onOpen}
      >
        {permissions.canEdit ? 'Review' : 'View'}
      </Button>
    </li>
  );
}
