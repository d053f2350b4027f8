import type { ReactNode } from 'react';
import { InTurn } from '#ui/data/InTurn';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import type { AnalyticsSection } from './useAnalyticsSection';

interface UrgentCardProps {
  name: string;
  section: AnalyticsSection<unknown>;
  /** Who is in danger. */
  people: readonly unknown[];
  children: ReactNode;
}

// What stands below is not seen before: without it the page would say nothing while it waits.
const toCome = (
  <PageCard flush>
    <SkeletonRows />
  </PageCard>
);

/** Above all else of a report: it stands as long as it says something, also that nobody knows. */
export const UrgentCard = ({ name, section, people, children }: UrgentCardProps) => (
  <NoticeRoom name={name} awaited={section.loading}>
    <InTurn ready={!section.loading} placeholder={toCome}>
      {() => (people.length > 0 || !section.data) && <div className="rp-urgent">{children}</div>}
    </InTurn>
  </NoticeRoom>
);
