/*
 * Fills the cards beside and below the map with what the server knows of the open layer. A
 * question from the page (period, area, layer, tab) is turned into a request by `usePanel`, or by
 * `useParts` where several answers belong together; mapRules then shapes the answer for the card.
 * Each card reports its own failure, so one missing answer does not empty the others.
 * `LayerSummary` and `LayerPanels` pick the cards by layer, and the rest is reached through them.
 */
import { expectAnswer, type Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useParts } from '../shared/useParts';
import { NotLoaded, Panel, Stats } from './MapPanels';
import { ActiveCasesDonut, CaseShareBars, RiskScoreBar } from './MapWidgets';
import {
  activeCases,
  birthDeathBars,
  byFacility,
  conversionRange,
  diseaseMix,
  facilityStats,
  patientFlow,
  patientSummary,
  rangeText,
  sharesOf,
  shareText,
} from './mapRules';
import { facilityTypeOf } from './mapVocabulary';
import { riskRows } from './riskRows';
import { type MapQuestion, scopeOf } from './useMapData';

interface PanelProps {
  question: MapQuestion;
}

/**
 * Five minutes in milliseconds, the pace at which the panels ask again while they are open.
 */
const FOLLOWING = 5 * 60_000;

/** Loads what a panel shows, again whenever the period or the area changes. */
function usePanel<T>(
  question: MapQuestion,
  load: (asked: object, signal: AbortSignal) => Promise<T>,
  remember?: string,
) {
  // Taken apart into plain values, since the page builds a new question object on each render. The
  // metric is not among them: colouring the map by something else does not ask the server again.
  const { country, layer, tab, from, to, district, village } = question;
  return useLoaded({
    choice: [country, layer, tab, from, to, district, village],
    load: signal => load({ from, to, ...scopeOf(question) }, signal),
    every: FOLLOWING,
    remember,
  });
}

interface FacilityActivityProps extends PanelProps {
  /** All rows of the facilities, where something else has asked for them. */
  rows?: readonly Fields[];
}

function FacilityActivity({ question, rows }: FacilityActivityProps) {
  // Where the tab names no type of facility, the field is left out of the request and the card
  // speaks of all facilities.
  const type = facilityTypeOf(question.tab);
  const activity = usePanel(question, async (asked, signal) =>
    expectAnswer(
      await surveillanceApiClient.getFacilityActivity(
        { ...asked, ...(type && { facilityType: type }) },
        { signal },
      ),
    ),
  );
  // Without rows this runs on an empty list, and the line that shows the result is not drawn. The
  // other figures of the card come from the request above, not from these rows.
  const { best, lowest } = conversionRange(byFacility(rows ?? []));
  return (
    <Panel title="Facility activity" detail={type ? question.tab : 'all facilities'}>
      <NotLoaded of={[activity]} what="The activity of the facilities" />
      <Stats stats={facilityStats(activity.data)} quiet={activity.data === undefined} />
      {rows && (
        <p className="ma-quiet">
          New patients per 100 appointments: best {best}, lowest {lowest}
        </p>
      )}
    </Panel>
  );
}

function PatientTotals({ question }: PanelProps) {
  const totals = usePanel(question, async (asked, signal) =>
    expectAnswer(await surveillanceApiClient.getPatientSummary(asked, { signal })),
  );
  const { patients, active, newThisWeek, critical } = patientSummary(totals.data);
  // An unknown figure is shown as a dash; a reported zero passes through as "0".
  const stats = [
    ['Patients', patients],
    ['Active', active],
    ['New', newThisWeek],
    ['Critical', critical],
  ] as const;
  return (
    <Panel title="Patients">
      <NotLoaded of={[totals]} what="The number of patients" />
      <Stats
        stats={stats.map(([label, value]) => ({ label, value: value?.toLocaleString('en') ?? '—' }))}
        quiet={totals.data === undefined}
      />
    </Panel>
  );
}

/** Two cards show it: it is asked for once. */
const useDiseaseMix = (question: MapQuestion) =>
  usePanel(
    question,
    async (asked, signal) => {
      const answer = expectAnswer(await surveillanceApiClient.getDiseaseMix(asked, { signal }));
      // Both come from one answer, so the total in the ring and the shares around it belong to the
      // same moment.
      return { mix: diseaseMix(answer), cases: activeCases(answer) };
    },
    'surveillance disease mix',
  );

function ActiveCases({ question, place }: PanelProps & { place: string }) {
  const diseases = useDiseaseMix(question);
  // Before the first answer the shares are made of an empty list; the ring itself waits for the
  // data.
  const shares = sharesOf(diseases.data?.mix ?? []);
  return (
    <Panel title="Active cases" detail={`by disease${place && `, ${place}`}`}>
      <NotLoaded of={[diseases]} what="The diseases" />
      {diseases.data && (
        <div className="ma-mix">
          <ActiveCasesDonut data={shares} size={112} thickness={20}>
            <strong>{diseases.data.cases.toLocaleString('en')}</strong>
            cases
          </ActiveCasesDonut>
          <ul>
            {shares.map(({ label, value, color }) => (
              <li key={label}>
                <i style={{ background: color }} />
                {label} <b>{shareText(value)}</b>
              </li>
            ))}
          </ul>
        </div>
      )}
    </Panel>
  );
}

/** The card under the list beside the map. */
export function LayerSummary({ question, place, rows }: FacilityActivityProps & { place: string }) {
  if (question.layer === 'Facilities') return <FacilityActivity question={question} rows={rows} />;
  if (question.layer === 'Patients') return <PatientTotals question={question} />;
  // What is neither facilities nor patients is treated as diseases. Without a district the place
  // is empty, and the comma before it is left out.
  return <ActiveCases question={question} place={question.district && place} />;
}

function PatientPanels({ question }: PanelProps) {
  // Together, as the trend fills in for the activity.
  const { country, from, to, district, village } = question;
  // Layer and tab need no place in the choice, as this component stands on the page for patients
  // only.
  const loaded = useParts({
    choice: [country, from, to, district, village],
    every: FOLLOWING,
    ask: signal => {
      const scope = scopeOf(question);
      // The births and deaths are asked for as seven days ending at `to`, so they do not take the
      // start of the chosen period; the flow takes the period as it is.
      const days = { from, to, ...scope };
      const [ask, options] = [surveillanceApiClient, { signal }];
      return {
        activity: ask.getPatientActivityChart({ ...days, days: 7 }, options),
        trend: ask.getBirthsDeathsTrend({ date: to, days: 7, ...scope }, options),
        flow: ask.getPatientFlow(days, options),
      };
    },
  });
  // Before the first answer all three are undefined, and the code below has to bear that.
  const { activity, trend, flow } = loaded.data ?? {};
  /** What failed and has no figures from before. */
  const part = (...parts: (typeof activity)[]) => {
    // A part that failed but still has an earlier answer is not missing: its old figures stay on
    // the card.
    const isMissing = parts.some(each => each?.failed && each.answer === undefined);
    // The shared state is copied with error and data set for this card alone. If just the flow
    // fails, the births keep their data and show no notice.
    return { ...loaded, error: loaded.error ?? isMissing, data: isMissing ? undefined : loaded.data };
  };
  // Two answers feed the same bars. With the trend missing, a count of 0 is shown as a dash, as
  // the trend might have known better; with both there it is shown as 0.
  const bars = birthDeathBars(activity?.answer, trend?.answer);
  // What one of them lacks the other may know: none is only what both agree on.
  const isTold = activity?.answer !== undefined && trend?.answer !== undefined;
  return (
    <div className="ma-more">
      <Panel title="Births & deaths" detail={`and visits, ${rangeText(question)}`}>
        <NotLoaded of={[part(activity, trend)]} what="Births, deaths and visits" />
        <div className="ma-bars">
          {bars.map(({ label, value, count, color }) => (
            <div key={label}>
              <span>{label}</span>
              <i>
                <i style={{ width: `${value}%`, background: color }} />
              </i>
              <b>{count > 0 || isTold ? count.toLocaleString('en') : '—'}</b>
            </div>
          ))}
        </div>
      </Panel>
      <Panel title="Patient flow">
        <NotLoaded of={[part(flow)]} what="The flow of patients" />
        <Stats stats={patientFlow(flow?.answer)} quiet={!flow?.answer} />
      </Panel>
    </div>
  );
}

function DiseasePanels({ question }: PanelProps) {
  // Uses the same remembered load as the card beside the map, so both show the same figures.
  const diseases = useDiseaseMix(question);
  // Of a month, whatever the map shows: dates of its own would narrow it.
  const risk = usePanel(question, async (_asked, signal) =>
    riskRows(
      expectAnswer(
        await surveillanceApiClient.getOutbreakRisk(
          { ...scopeOf(question), period: 'last_30_days' },
          { signal },
        ),
      ),
    ),
  );
  // "No risk" is said only of a loaded, empty list; while it is undefined the card stays silent on
  // it. Of a longer list the first six rows are drawn.
  return (
    <div className="ma-more">
      <Panel title="Cases by disease">
        <NotLoaded of={[diseases]} what="The diseases" />
        {diseases.data && (
          <CaseShareBars
            data={diseases.data.mix.map(({ label, total, color }) => ({ label, value: total, color }))}
          />
        )}
      </Panel>
      <Panel title="Outbreak risk" detail="last 30 days">
        <NotLoaded of={[risk]} what="The outbreak risk" />
        {risk.data?.length === 0 && <p className="ma-quiet">The server tells of no risk here.</p>}
        {risk.data?.slice(0, 6).map(row => (
          <RiskScoreBar key={`${row.label} ${row.region}`} {...row} />
        ))}
      </Panel>
    </div>
  );
}

/** What else is known of the layer, below the map. */
export function LayerPanels({ question }: PanelProps) {
  if (question.layer === 'Patients') return <PatientPanels question={question} />;
  // Facilities have nothing further below the map.
  return question.layer === 'Diseases' ? <DiseasePanels question={question} /> : null;
}
