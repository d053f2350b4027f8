/*
 * Shows the staff needed for each forecast period as groups of bars, with a breakdown of current
 * against projected staff beneath. Both parts come from the same two server answers, reshaped in
 * chartData. Counts carry no role names: they are matched to STAFF_ROLES by place, in the table,
 * the bars and the tooltip alike.
 */
import type { CSSProperties } from 'react';
import { inside } from '#core/kit/answers';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { buildRoleBreakdown, type StaffColumn, staffChart } from './chartData';
import { STAFF_ROLES } from './forecastRules';
import { Legend } from './Legend';

/**
 * One column per role, built from the same list that orders the counts, so that place at holds the
 * number for that role.
 */
const columns = [
  { id: 'period', title: 'Period', value: ({ heading }: StaffColumn) => heading },
  ...STAFF_ROLES.map(({ key, name }, at) => ({
    id: key,
    title: name,
    value: ({ counts }: StaffColumn) => counts[at],
  })),
];

interface StaffingForecastPanelProps {
  staffingForecast: unknown;
  scenarios: unknown;
}

/** How many people of each role will be needed, beside those who are there. */
export function StaffingForecastPanel(props: StaffingForecastPanelProps) {
  const staffing = inside(props.staffingForecast);
  const scenarios = inside(props.scenarios);
  // The value most is at least 1, so bar heights can be divided by it even when nobody is needed.
  // A count of 5 with a most of 10 fills half the height.
  const { title, columns: periods, most } = staffChart(staffing, scenarios);
  // A projected value of null is written as "not known", while a real 0 is shown as 0.
  const breakdown = (
    <div className="fc-roles">
      <h4>
        Role Level Breakdown <small>Current → Projected</small>
      </h4>
      {buildRoleBreakdown(staffing, scenarios).map(({ name, current, projected, percentage, color }) => (
        <div key={name} className="fc-role" style={{ '--tone': color } as CSSProperties}>
          <span>{name}</span>
          <div>
            <i style={{ width: `${percentage}%` }} />
          </div>
          <b>
            {current} → {projected ?? 'not known'}
          </b>
        </div>
      ))}
    </div>
  );
  // Any count above zero gets at least 2 pixels, so a small need beside a large one stays visible.
  // The tooltip spells out its three role names by hand in the order of the counts, so a change to
  // STAFF_ROLES has to be repeated there.
  return (
    <ChartFrame
      title={title}
      detail={
        <span className="fc-detail">
          Required headcount by role per forecast period
          <Legend entries={STAFF_ROLES.map(({ name, color }) => ({ label: name, color, area: true }))} />
        </span>
      }
      rows={periods}
      columns={columns}
      height={170}
      empty="No staffing data returned"
      foot={breakdown}
    >
      <div className="fc-staff">
        {periods.map(({ label, heading, counts }) => (
          <div key={heading} className="fc-period">
            <div className="fc-bars">
              {counts.map((count, at) => (
                <i
                  key={STAFF_ROLES[at]!.key}
                  style={{
                    height: `${(count / most) * 100}%`,
                    minHeight: count > 0 ? 2 : 0,
                    background: STAFF_ROLES[at]!.color,
                  }}
                />
              ))}
              <div className="ic-tip fc-tip">
                <b>{heading}</b>
                {['Doctors', 'Nurses', 'Support'].map((name, at) => (
                  <div key={name}>
                    {name}: {counts[at]}
                  </div>
                ))}
                <div className="fc-total">Total: {counts.reduce((sum, count) => sum + count, 0)}</div>
              </div>
            </div>
            <span>{label}</span>
          </div>
        ))}
      </div>
    </ChartFrame>
  );
}
