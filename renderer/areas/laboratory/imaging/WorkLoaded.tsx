import { Alert } from '@mantine/core';
import type { ReactNode } from 'react';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAllMixed } from '#ui/data/useAllThere';
import type { ImagingWork } from './useImagingWork';

/** Said instead of "none" until both sources have answered. */
export const LOADING_MORE = 'Still loading …';

/** The list, once both of its sources are there or one has been awaited long enough, and a word about the other. */
export function WorkLoaded({ work, children }: { work: ImagingWork; children: ReactNode }) {
  const { own, referred } = work;
  const sources = [
    ['The imaging requests of this facility could not be loaded.', own.newest],
    ['The requests of other facilities could not be loaded.', referred.newest],
  ] as const;
  // What comes later moves the columns and rows of what is there.
  const isThere = useAllMixed(own.newest, own.all, referred.newest, referred.all);
  const isWaiting = !isThere || sources.every(([, { data, error }]) => data === undefined && !error);
  const hasSome = sources.some(([, { data }]) => data !== undefined);
  return (
    <>
      {sources.map(([what, source]) =>
        source.data === undefined ? (
          source.error && (
            <LoadFailed
              key={what}
              what={what}
              error={source.error}
              onRetry={source.reload}
              busy={source.refreshing}
            />
          )
        ) : (
          <Oldness key={what} from={source} />
        ),
      )}
      {(own.isCut || referred.isCut) && (
        <Alert color="yellow" m="md">
          There are more examinations than are shown here.
        </Alert>
      )}
      {isWaiting ? <SkeletonRows /> : hasSome && children}
      {!isWaiting && sources.some(([, { loading }]) => loading) && <SkeletonRows rows={1} />}
    </>
  );
}
