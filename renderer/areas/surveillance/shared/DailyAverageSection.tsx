/*
 * Draws a card of figures with a select for the kind of facility. It holds no state: the chosen
 * kind comes in as a prop and a new one goes out through the callback, so the select moves on only
 * when the caller passes the new value back. While `stats` is undefined, a skeleton stands above
 * an empty list.
 */
import { Select, Skeleton } from '@mantine/core';
import type { CSSProperties, ReactNode } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { DAILY_AVERAGE_FACILITY_TYPES } from '../vocabulary';
import './daily-average.css';

interface DailyAverageSectionProps {
  /** Undefined while they load. */
  stats: readonly { icon?: ReactNode; color: string; value: string; label: string }[] | undefined;
  /**
   * Left out, the select shows 'hospital', so the figures passed in must be those of hospitals.
   */
  facilityType?: string;
  onFacilityTypeChange: (type: string) => void;
  /** Above the figures, where they could not be loaded. */
  notice?: ReactNode;
}

/** What an average day brings to the facilities of one kind. */
export function DailyAverageSection(props: DailyAverageSectionProps) {
  const { stats, facilityType = 'hospital', onFacilityTypeChange, notice } = props;
  return (
    <PageCard
      title="Daily Average"
      tools={
        <Select
          size="xs"
          w={140}
          aria-label="Facilities of the daily average"
          allowDeselect={false}
          data={DAILY_AVERAGE_FACILITY_TYPES}
          value={facilityType}
          onChange={type => type && onFacilityTypeChange(type)}
        />
      }
    >
      {notice}
      {!stats && <Skeleton height={47} />}
      <dl className="da-stats">
        {stats?.map(({ icon, color, value, label }) => (
          <div key={label} style={{ '--tone': color } as CSSProperties}>
            <dt>
              <i>{icon}</i>
              {label}
            </dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </PageCard>
  );
}
