import type { ReactNode } from 'react';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import type { MergedList } from '../../services/patientChart';
import type { PatientVisit } from '../../services/patientVisit';
import { ChartTrouble } from './ChartTrouble';

interface LoadedVisitsProps {
  from: LoadedState<MergedList<PatientVisit>>;
  empty?: ReactNode;
  children: (visits: PatientVisit[]) => ReactNode;
}

/** How many there are; nothing where some are missing. */
export const countOfVisits = ({ data }: Pick<LoadedVisitsProps['from'], 'data'>): number | undefined =>
  data?.isPartial ? undefined : data?.rows.length;

/** The visits as far as they could be loaded: a part of them never passes for all. */
export const LoadedVisits = ({ from, empty = 'No visits yet', children }: LoadedVisitsProps) => (
  <Loaded
    from={from}
    failed="The visits could not be loaded."
    isEmpty={({ rows, isPartial }) => rows.length === 0 && !isPartial}
    empty={empty}
  >
    {({ rows, isPartial }) => (
      <>
        <ChartTrouble of={[['some of the visits', { ...from, error: isPartial, data: undefined }]]} />
        {children(rows)}
      </>
    )}
  </Loaded>
);
