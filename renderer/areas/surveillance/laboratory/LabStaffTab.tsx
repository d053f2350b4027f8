/*
 * Sets the staff of the laboratories against the tests asked of them. Two loads run side by side:
 * the workforce, which is asked for without a day, and the test statistics of the chosen day. The
 * tiles, the bar and its legend are worked out from both on each render, so nothing derived is
 * kept in state. A failed workforce gets its own notice, while failed statistics just take the
 * ratio tile away.
 */
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { tileValue } from '../shared/counts';
import { useGeoScope } from '../shared/useGeoScope';
import {
  LAB_WORKFORCE_GROUPS,
  type LabQuery,
  labWorkforce,
  testStatistics,
  totalWorkforce,
} from './labRules';
import './laboratory.css';

const percentText = (share: number) => `${share.toFixed(1)}%`;

/** Who works in the laboratories, and how much each of them has to do. */
export function LabStaffTab({ regionCode, districtCode, date }: LabQuery) {
  const { countryCode } = useGeoScope();
  // The day is left out of the choice as it is left out of the request: another day does not load
  // the staff again.
  const staff = useLoaded({
    choice: [countryCode, regionCode, districtCode],
    load: async signal =>
      labWorkforce(
        await surveillanceApiClient.getLabSectionSummary({ regionCode, districtCode }, { signal }),
      ),
  });
  const statistics = useLoaded({
    choice: [countryCode, regionCode, districtCode, date],
    load: async signal =>
      testStatistics(
        await surveillanceApiClient.getLabTestStatistics({ regionCode, districtCode, date }, { signal }),
      ),
  });
  // Zero stands both for "not loaded" and for "nobody counted"; either way the composition card
  // below is left out.
  const total = staff.data ? totalWorkforce(staff.data) : 0;
  const tests = statistics.data?.totalRequests;
  // Without staff there is no ratio, which also keeps the division from zero: 120 tests and 48
  // people give 2.5. While a load runs the tile stays without a value; it goes once both have
  // ended without a ratio.
  const perStaff = total > 0 && tests !== undefined ? tests / total : undefined;
  const groups = LAB_WORKFORCE_GROUPS.map(group => {
    const value = staff.data && group.value(staff.data);
    // The share is a percentage of the total, and doubles as the width in the bar. With 10
    // technicians, 2 pathologists, 3 in administration, 5 in support and a total of 20 the shares
    // are 50, 10, 15 and 25. A missing group counts as 0: the bar leaves it out, the legend keeps
    // it.
    return { ...group, count: value, share: total > 0 ? ((value ?? 0) / total) * 100 : 0 };
  });
  return (
    <>
      {Boolean(staff.error) && !staff.data && (
        <LoadFailed
          error={staff.error}
          what="The workforce could not be loaded."
          onRetry={staff.reload}
          busy={staff.refreshing}
        />
      )}
      <StatTiles
        tiles={[
          ...groups.map(({ label, description, count }) => ({
            label,
            detail: description,
            value: tileValue(staff, count),
          })),
          {
            label: 'Departments',
            detail: 'Active laboratory department units',
            value: tileValue(staff, staff.data?.departments),
          },
          ...(perStaff === undefined && !staff.loading && !statistics.loading
            ? []
            : [
                {
                  label: 'Tests per Staff',
                  detail: 'Workload ratio (total requests ÷ total staff)',
                  value: perStaff?.toFixed(1),
                },
              ]),
        ]}
      />
      {total > 0 && (
        <PageCard title="Workforce Composition">
          <div className="slb-split">
            {groups
              .filter(({ share }) => share > 0)
              .map(({ key, label, color, share }) => (
                <i
                  key={key}
                  title={`${label}: ${percentText(share)}`}
                  style={{ width: `${share}%`, background: color }}
                />
              ))}
          </div>
          <ul className="slb-legend">
            {groups.map(({ key, label, color, share }) => (
              <li key={key}>
                <i style={{ background: color }} />
                {label} — {percentText(share)}
              </li>
            ))}
          </ul>
          <p className="slb-total">
            Total workforce: <b>{total.toLocaleString()}</b>
          </p>
        </PageCard>
      )}
    </>
  );
}
