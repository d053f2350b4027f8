import { Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { surveillanceEventOf } from '../services/surveillanceEvent';
import { countText } from '../shared/counts';
import { DayRange, lastThirtyDays } from '../shared/DayRange';
import { useAreas } from '../shared/useAreas';
import { useGeoScope } from '../shared/useGeoScope';
import {
  barrierBreakdown,
  barrierEvents,
  type DistrictBarriers,
  districtBarriers,
  type MovementFilters,
} from './movementRules';
import './movement.css';

const READ = 200;

const columnsWith = (areaOf: (code: string) => string): Column<DistrictBarriers>[] => [
  { id: 'district', title: 'DISTRICT / REGION', value: ({ district }) => areaOf(district) },
  {
    id: 'transport',
    title: 'TRANSPORT',
    value: ({ transport }) => transport,
    align: 'left',
    cell: ({ transport }) => <Tag color={transport ? 'yellow' : undefined}>{transport}</Tag>,
  },
  {
    id: 'cost',
    title: 'COST',
    value: ({ cost }) => cost,
    align: 'left',
    cell: ({ cost }) => <Tag color={cost ? 'red' : undefined}>{cost}</Tag>,
  },
  {
    id: 'noshow',
    title: 'REPEAT NO-SHOW',
    value: ({ noshow }) => noshow,
    align: 'left',
    cell: ({ noshow }) => <Tag>{noshow}</Tag>,
  },
  {
    id: 'total',
    title: 'TOTAL',
    value: ({ total }) => total,
    align: 'left',
    cell: ({ total }) => <Tag>{total}</Tag>,
  },
];

/** What keeps people from care, and where. */
export function AccessBarriersTab({ regionCode, facilityType }: MovementFilters) {
  const { countryCode } = useGeoScope();
  const areas = useAreas();
  const columns = useMemo(() => columnsWith(areas.nameOf), [areas]);
  const [days, setDays] = useState(lastThirtyDays);
  const barriers = useLoaded({
    choice: [countryCode, regionCode, facilityType],
    view: [days.from, days.to],
    load: async signal => {
      const query = { programCode: 'REFERRALS', limit: READ, ...days, regionCode, facilityType };
      const { rows, total } = surveillanceEventOf.page(
        await surveillanceApiClient.getEvents(query, { signal }),
      );
      return { events: barrierEvents(rows), read: rows.length, total };
    },
  });
  const { events = [], read = 0, total = 0 } = barriers.data ?? {};
  const { all, kinds } = barrierBreakdown(events);
  const districts = districtBarriers(events);
  return (
    <>
      <PageCard title="Barrier Breakdown" tools={<DayRange value={days} onChange={setDays} />}>
        <Loaded
          from={barriers}
          failed="The barriers could not be loaded."
          named={areas.isThere}
          isEmpty={() => all === 0}
          empty="No barrier events recorded in this period."
        >
          {() => (
            <ul className="smv-barriers">
              {kinds.map(({ code, label, color, total: count, percent }) => (
                <li key={code}>
                  <span>{label}</span>
                  <span>
                    <i style={{ width: `${percent}%`, background: color }} />
                  </span>
                  <b>{countText(count)}</b>
                  <span>{percent}%</span>
                </li>
              ))}
            </ul>
          )}
        </Loaded>
        {total > read && (
          <Text size="xs" c="gray.7" mt="sm">
            Counted in the first {read} of {total.toLocaleString()} referral events of this period. Choose
            fewer days to see all of them.
          </Text>
        )}
      </PageCard>
      {districts.length > 0 && areas.isThere && (
        <div className="smv-trend">
          <PageCard flush title="District Breakdown">
            <DataTable
              label="Barriers by district"
              rows={districts}
              columns={columns}
              rowKey={({ district }) => district}
            />
          </PageCard>
        </div>
      )}
    </>
  );
}
