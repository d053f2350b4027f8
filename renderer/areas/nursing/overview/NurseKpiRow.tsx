import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { useNurseOverview } from './NurseOverviewProvider';
import { nurseKpis } from './overviewRules';

/** Which figures there are shows with them: the line alone keeps its place. */
const PLACE = [{ label: '\u00a0', value: undefined, detail: '\u00a0' }];

/** What there is to do for the patients in view, in one line; how many of which kind they are, the list says itself. */
export function NurseKpiRow() {
  const overview = useNurseOverview();
  if (!overview) return null;
  const { counts, degraded, scope, loading } = overview;
  if (loading && !counts) return <StatTiles flat tiles={PLACE} />;
  // None of something is worth its place only where somebody looks for it.
  const shown = nurseKpis(counts, degraded, scope?.label).filter(
    ({ type, value, alert }) => !type && (value !== 0 || alert),
  );
  return (
    <StatTiles
      flat
      tiles={shown.map(({ value, badge, help, unavailable, alert, ...card }) => ({
        ...card,
        value: value ?? null,
        color: alert && value ? 'critical' : undefined,
        detail: <span title={unavailable ?? help}>{unavailable ?? badge ?? '\u00a0'}</span>,
      }))}
    />
  );
}

/** Inpatients, outpatients, emergency: those that there are, with their number. */
export function EncounterTypeTabs() {
  const overview = useNurseOverview();
  if (!overview) return null;
  const { counts, degraded, type: shown, setType } = overview;
  const types = nurseKpis(counts, degraded).flatMap(({ type, label, value }) =>
    type && (type === 'ALL' || type === shown || value)
      ? { value: type, label: type === 'ALL' ? 'All' : label, count: type === 'ALL' ? null : value }
      : [],
  );
  return types.length > 1 && <ViewTabs label="Type" value={shown} onChange={setType} options={types} />;
}
