/*
 * Compares wards by occupancy, one clickable row each with a bar and a percentage. The same share
 * decides the order, the width and colour of the bar, and the level of the figure, so they can't
 * disagree. A click hands the ward's id to the owner.
 */
import { UnstyledButton } from '@mantine/core';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import type { Ward } from '../services/bedManagementService';
import { fullnessOf, shareOf } from '../shared/bedFacts';
import { occupancyColor } from './wardRules';

/** One bar a ward, the fullest first: where there is room, and where there is none. */
export function WardOverview({
  wards,
  onOpen,
}: {
  wards: readonly Ward[];
  onOpen: (wardId: string) => void;
}) {
  const share = (ward: Ward) => shareOf(ward.occupiedBeds, ward.totalBeds);
  // Sorts a copy by falling share. A difference of 0 is falsy, so ties go by name: shares of 80,
  // 95 and 80 put 95 first and the other two in alphabetical order.
  const rows = wards.toSorted((a, b) => share(b) - share(a) || a.name.localeCompare(b.name));
  return (
    <PageCard
      title="Occupancy by ward"
      count={wards.length}
      tools={<small>Orange from 70%, red from 90%</small>}
      flush
    >
      {rows.length === 0 && <EmptyState size="small" title="There are no wards here" />}
      {rows.map(ward => {
        const percent = share(ward);
        const mark = fullnessOf(percent, ward.availableBeds);
        // The header text and the data-level below spell out 70 and 90 themselves; changed limits
        // have to be changed there as well.
        const color = occupancyColor(percent);
        return (
          <UnstyledButton key={ward.id} className="bw-overview-row" onClick={() => onOpen(ward.id)}>
            <span>
              <strong>{ward.name}</strong> <span className="bw-detail">{inWords(ward.type)}</span>{' '}
              {mark && <Tag color="critical">{mark}</Tag>}
              <span className="bw-detail bw-own-line">
                {ward.occupiedBeds ?? 0}/{ward.totalBeds} beds · {ward.floor}
                {ward.building && ` · ${ward.building}`}
              </span>
            </span>
            <span className="bw-bar bw-overview-bar">
              <span style={{ width: `${percent}%`, background: color }} />
            </span>
            <b data-level={percent >= 90 ? 'high' : percent >= 70 ? 'warning' : undefined}>{percent}%</b>
          </UnstyledButton>
        );
      })}
    </PageCard>
  );
}
