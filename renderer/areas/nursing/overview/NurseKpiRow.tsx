import { StatTiles } from '#ui/page/StatTiles';
import { useNurseOverview } from './NurseOverviewProvider';
import { nurseKpis } from './overviewRules';

/** The figures of the patients in view; the first ones choose whom the list shows. */
export function NurseKpiRow() {
  const overview = useNurseOverview();
  if (!overview) return null;
  const { counts, degraded, scope, loading, type: shown, setType } = overview;
  const label = scope?.label ?? 'This facility';
  return (
    <StatTiles
      tiles={nurseKpis(counts, degraded, label).map(
        ({ type, value, badge, help, unavailable, alert, ...card }) => ({
          ...card,
          value: value ?? (loading ? undefined : null),
          color: alert && value ? 'critical' : undefined,
          detail: (
            <span title={unavailable ?? help}>
              {[unavailable ?? badge, label].filter(Boolean).join(' · ')}
            </span>
          ),
          ...(type && { pressed: type === shown, onClick: () => setType(type) }),
        }),
      )}
    />
  );
}
