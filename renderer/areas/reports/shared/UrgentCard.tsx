import type { ReactNode } from 'react';
import { InTurn } from '#ui/data/InTurn';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import type { AnalyticsSection } from './useAnalyticsSection';

interface UrgentCardProps {
  name: string;
  section: AnalyticsSection<unknown>;
  /** Who is in danger. */
  people: readonly unknown[];
  children: ReactNode;
}

/** Above all else of a report: it stands as long as it says something, also that nobody knows. */
export const UrgentCard = ({ name, section, people, children }: UrgentCardProps) => (
  <NoticeRoom name={name} awaited={section.loading}>
    <InTurn ready={!section.loading}>
      {() => (people.length > 0 || !section.data) && <div className="rp-urgent">{children}</div>}
    </InTurn>
  </NoticeRoom>
);
