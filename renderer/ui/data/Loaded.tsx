import { Alert, Button, Group, Text } from '@mantine/core';
import { IconAlertTriangle, IconCloudOff, IconRefresh } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { byServers } from '#core/http/serverTime';
import { momentText } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { EmptyState } from '#ui/feedback/EmptyState';
import { FormerRows } from './FormerRows';
import { InTurn } from './InTurn';
import { SkeletonRows } from './SkeletonRows';
import { useFormerHeight } from './useFormerHeight';
import type { LoadedState } from './useLoaded';

interface LoadedProps<T> {
  from: LoadedState<T>;
  /** What could not be loaded, as a sentence: "The patients could not be loaded." */
  failed?: string;
  /** Said when there is none: a sentence, or a whole EmptyState with the action that fills it. */
  empty?: ReactNode;
  /** Decides emptiness where the answer is no list. */
  isEmpty?: (data: T) => boolean;
  /** The first load's placeholder, in the shape of what comes. */
  skeleton?: ReactNode;
  /** What else comes into the same place, such as a note above the rows: they wait a moment for it. */
  also?: readonly Pick<LoadedState<unknown>, 'loading'>[];
  /** False while the names of its codes are still to come: the columns would shift when they replace them. */
  named?: boolean;
  /** Shown while nothing is chosen yet: a sentence, like that of an empty list, or a piece. */
  waiting?: ReactNode;
  children: (data: T) => ReactNode;
}

const isEmptyList = (data: unknown) => Array.isArray(data) && data.length === 0;

/** Decides between failed, loading, empty and rows, so that a failure never looks like "there is none". */
export function Loaded<T>(props: LoadedProps<T>) {
  return props.from.waiting ? <Empty says={props.waiting ?? null} /> : <Chosen {...props} />;
}

function Chosen<T>(props: LoadedProps<T>) {
  const { from, failed, empty, isEmpty = isEmptyList, also = [], named = true, children } = props;
  const { data, error } = from;
  const toCome = props.skeleton ?? <SkeletonRows />;
  const { content, height } = useFormerHeight(data !== undefined);
  return (
    <InTurn
      ready={(data !== undefined && named) || (!from.loading && Boolean(error))}
      whole={!also.some(({ loading }) => loading)}
      // No higher either: below an empty list everything would move down, and up again.
      placeholder={height ? <div style={{ height, overflow: 'hidden' }}>{toCome}</div> : toCome}
    >
      {() =>
        data === undefined ? (
          <LoadFailed error={error} what={failed} onRetry={from.reload} busy={from.refreshing} />
        ) : (
          <>
            <Oldness from={from} failed={failed} />
            <FormerRows ref={content} former={from.former} busy={from.refreshing}>
              {isEmpty(data) && empty !== undefined ? <Empty says={empty} /> : children(data)}
            </FormerRows>
          </>
        )
      }
    </InTurn>
  );
}

const Empty = ({ says }: { says: ReactNode }) =>
  typeof says === 'string' ? <EmptyState title={says} size="small" /> : says;

interface LoadFailedProps {
  error: unknown;
  what?: string;
  onRetry: () => void;
  busy?: boolean;
}

const NOT_LOADED = 'This could not be loaded.';

/** What failed, why, and the way to try again. */
export function LoadFailed({ error, what = NOT_LOADED, onRetry, busy }: LoadFailedProps) {
  const reason = apiErrorMessage(error, '');
  return (
    <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} title={what} m="md">
      <Group justify="space-between" gap="sm">
        <Text size="sm">{reason !== what && reason}</Text>
        <Button
          variant="default"
          size="xs"
          leftSection={<IconRefresh size={14} />}
          onClick={onRetry}
          loading={busy}
        >
          Try again
        </Button>
      </Group>
    </Alert>
  );
}

const LINE = { role: 'status', gap: 'xs', px: 'md', py: 6, fz: 'xs', wrap: 'nowrap' } as const;
const WARNING = { ...LINE, bg: 'yellow.0', c: 'yellow.8' } as const;

/** One line above rows that may be out of date. */
export function Oldness({ from, failed = NOT_LOADED }: { from: LoadedState<unknown>; failed?: string }) {
  if (from.onlyOwn) {
    return (
      <Group {...WARNING} className="ui-oldness ui-only-own">
        <IconAlertTriangle size={14} style={{ flex: 'none' }} />
        <span>{failed} Below is only what was entered on this device and waits to be sent.</span>
      </Group>
    );
  }
  if (from.error) {
    return (
      <Group {...WARNING} className="ui-oldness">
        <IconAlertTriangle size={14} style={{ flex: 'none' }} />
        <span>
          Could not be refreshed.
          {from.loadedAt > 0 && ` Shown as of ${momentText(byServers(from.loadedAt))}.`}
        </span>
        <Button
          variant="subtle"
          color="yellow"
          size="compact-xs"
          flex="none"
          onClick={from.reload}
          loading={from.refreshing}
        >
          Try again
        </Button>
      </Group>
    );
  }
  if (!from.fromCache) return null;
  const at = from.loadedAt > 0 && momentText(byServers(from.loadedAt));
  return (
    <Group {...LINE} className="ui-oldness ui-copy" bg="gray.1" c="gray.7">
      <IconCloudOff size={14} style={{ flex: 'none' }} />
      <span className="ui-copy-whole">
        No connection: this is the copy on this device{at && ` as of ${at}`} and may be out of date
        {!at && ' or incomplete'}.
      </span>
      <span className="ui-copy-brief">Copy{at && ` of ${at}`}, no connection</span>
    </Group>
  );
}
