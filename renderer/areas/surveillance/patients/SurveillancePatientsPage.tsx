/*
 * Lays out the patients page for one user: stat cards, charts and three registers, fed by the one
 * object that usePatients returns. Cards and charts are wrapped in Part, which reads a loading
 * state and picks placeholder, failure message or content, so one failed load leaves the other
 * blocks standing. The registers do not go through Part; the register helper gives them their
 * notices and empty rows. Choices of period, facility, tab, page and search go back to the same
 * object through choose and change, so the page holds no copy of them.
 */
import { Skeleton, Table } from '@mantine/core';
import type { ReactNode } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded, LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAllThere } from '#ui/data/useAllThere';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { formatSurveillanceDate } from '../shared/surveillanceDates';
import {
  CauseOfDeathChart,
  CommunicableSurveillanceChart,
  DiseaseIncidenceTrendsChart,
  DiseaseMixDonut,
  OutbreakRiskScoreCard,
  PatientDemographicsChart,
} from './diseaseCharts';
import { ActiveAlertsCard, EmptyTableRow, PatientsLoadingView } from './patientBlocks';
import { NationalPatientFlowChart, PatientStatCard, PatientVolumeTrendChart } from './patientCharts';
import { demographicsOf, diseaseWeeks, NO_CAUSES, NO_FLOW, statCards } from './patientRules';
import { BirthsTable, DeathsTable, type OpenedPatient, SurveillancePatientsTable } from './registers';
import { usePatients } from './usePatients';
import './patients.css';

/**
 * Stands in when the risks are empty or absent. isUntold makes the card write "not reported"
 * instead of a risk level, which a bare value of 0 would otherwise be given; the total of 0 and
 * the blank programme keep the case count and the tag away.
 */
const NO_RISK = [{ label: 'No outbreak data', programme: '', total: 0, value: 0, isUntold: true }];
/**
 * Gives the volume chart every series it spreads from the data, each one empty, when nothing has
 * been loaded.
 */
const NO_ACTIVITY = { series: { opd: [], ipd: [], ed: [], births: [], deaths: [] }, labels: [] };
/**
 * One shared empty list for every missing set of rows: its identity stays the same from render to
 * render, and never[] fits whatever row type a child asks for. It must not be written to, since
 * many children hold it at once.
 */
const NONE: never[] = [];

/**
 * Part decides in a fixed order. Loading gives a skeleton, unless the child tells of it itself; an
 * error without data gives the failure with a retry; everything else gives the children. An error
 * with earlier data therefore keeps the old figures on screen, with Oldness above them.
 */
interface PartProps {
  from: LoadedState<unknown>;
  what: string;
  /** It says by itself that it is loading. */
  tells?: boolean;
  /** As high as what comes: what stands below stays in place. */
  height: number;
  children: ReactNode;
}

/** A chart, or why there is none; placeholders never stand for what could not be loaded. */
const Part = ({ from, what, tells, height, children }: PartProps) =>
  from.loading && !tells ? (
    <Skeleton height={height} radius="lg" animate={false} />
  ) : from.error && from.data === undefined ? (
    <LoadFailed
      error={from.error}
      what={`${what} could not be loaded.`}
      onRetry={from.reload}
      busy={from.refreshing}
    />
  ) : (
    <div>
      {from.data !== undefined && <Oldness from={from} />}
      {children}
    </div>
  );

/** The patients of the country, or of whoever's own area: how many, how ill, and who they are. */
export function SurveillancePatientsPage({
  user,
  onViewPatient,
}: {
  user: StoredSessionUser;
  /**
   * Handed unchanged to all three registers, so it is called for births and deaths as well as for
   * patients.
   */
  onViewPatient: (patient: OpenedPatient) => void;
}) {
  // The only source of data here. Its loads fail and reload one by one, while the three registers
  // also carry their own filters, tab and page.
  const page = usePatients(user);
  const { summary, activity, alerts, mix, nicu, flow, incidence, risks, causes } = page;
  // Takes all thirteen loads: the nine named above, the three registers and the district names.
  // The call stands before the early return below, as hooks must run in the same order on every
  // render.
  const isThere = useAllThere(
    ...[summary, activity, alerts, mix, nicu, flow, incidence, risks, causes],
    ...[page.patients.from, page.births.from, page.deaths.from, page.districts],
  );
  const { from, to } = page.period;
  const days = `${formatSurveillanceDate(from, 'short')} to ${formatSurveillanceDate(to, 'short')}`;
  // Built ahead of the early return, so that title and days already stand there while the rest is
  // loading.
  const header = (
    <PageHeader
      title="Patients"
      detail={`${days}. In colour: the change since the days before. Green is more and red fewer, of deaths the other way round.`}
    />
  );
  // The whole page waits until useAllThere agrees and at least one of these five loads has
  // finished. If the summary is in and the mix is not, the page opens and the mix tells by itself
  // that it is loading. Flow, incidence, risks and causes are left out of the second test, so they
  // cannot open the page by arriving first.
  if (!isThere || [summary, activity, alerts, mix, nicu].every(part => part.loading)) {
    return (
      <>
        {header}
        <PatientsLoadingView />
      </>
    );
  }
  // An empty list of cards is a case of its own: the load went well enough to pass Part, yet there
  // is nothing to show, so an EmptyState takes the place of the cards.
  const cards = statCards(summary.data, days);

  /** What every register is given besides its rows. */
  const register = <Tab extends string>(
    of: (typeof page)['patients' | 'births' | 'deaths'],
    { columns, empty, failed }: { columns: number; empty: string; failed: string },
  ) => ({
    activeTab: of.tab as unknown as Tab,
    regions: page.regions,
    isRegionLocked: page.isRegionLocked,
    selectedRegion: of.region,
    // Each filter callback passes on only the field that was changed; what happens to the other
    // fields is decided by change in usePatients.
    onRegionChange: (region: string) => of.change({ region }),
    selectedFacilityType: of.facilityType,
    onFacilityTypeChange: (facilityType: string) => of.change({ facilityType }),
    search: of.search,
    // Text equal to the current search is dropped, so a field that reports its value again does
    // not start another change.
    onSearch: (search: string) => search !== of.search && of.change({ search }),
    page: of.page,
    totalPages: of.from.data?.totalPages ?? 1,
    // Until a first answer is there, the register counts one page. For the empty row, data is
    // asked for before the error: a failed reload over an earlier empty answer still says that
    // nothing was found, with Oldness as the notice, and only a failure without any data offers
    // the retry.
    onPageChange: (number: number) => of.change({ page: number }),
    notice: of.from.data && <Oldness from={of.from} />,
    isFormer: of.from.former,
    emptyRow: of.from.data ? (
      <EmptyTableRow colSpan={columns} message={empty} />
    ) : of.from.error ? (
      <Table.Tr>
        <Table.Td colSpan={columns}>
          <LoadFailed
            error={of.from.error}
            what={failed}
            onRetry={of.from.reload}
            busy={of.from.refreshing}
          />
        </Table.Td>
      </Table.Tr>
    ) : (
      <EmptyTableRow colSpan={columns} message="Loading…" />
    ),
  });

  // Three blocks read the same summary: the cards, the ages and the communicable diseases. If it
  // fails without data, all three show the failure, and a retry in one reloads it for the others
  // too. The registers differ in what a change of tab takes along: patients clear the search,
  // births hand on their current page, deaths pass the tab alone.
  return (
    <>
      {header}
      <Part from={summary} what="The figures of the patients" height={158}>
        {cards.length > 0 ? (
          <div className="sp-stats">
            {cards.map(card => (
              <PatientStatCard key={card.title} {...card} />
            ))}
          </div>
        ) : (
          <EmptyState
            type="patients"
            size="medium"
            title="No Patient Summary Data"
            description="Patient stats will appear once the API is connected."
          />
        )}
      </Part>
      <div className="sp-page">
        <Part from={activity} what="The patient volume" height={388}>
          <PatientVolumeTrendChart {...(activity.data ?? NO_ACTIVITY)} />
        </Part>
        <Part from={alerts} what="The alerts" height={388}>
          <ActiveAlertsCard
            alerts={alerts.data?.rows ?? NONE}
            total={alerts.data?.total}
            names={page.districts.data}
          />
        </Part>
        <Part from={flow} what="The patient flow" height={402}>
          <NationalPatientFlowChart
            flowData={flow.data?.stages.length ? flow.data.stages : NO_FLOW}
            day={flow.data?.day}
            series={flow.data?.series ?? NONE}
            facilityType={flow.type}
            onFacilityChange={flow.choose}
          />
        </Part>
        <Part from={risks} what="The outbreak risk" height={402}>
          <OutbreakRiskScoreCard
            risks={risks.data?.length ? risks.data : NO_RISK}
            names={page.districts.data}
            period={risks.period}
            onPeriodChange={risks.choose}
          />
        </Part>
        <Part tells from={incidence} what="The incidence of diseases" height={352}>
          <DiseaseIncidenceTrendsChart
            data={incidence.data ?? NONE}
            loading={incidence.loading}
            facilityType={incidence.type}
            onFacilityChange={incidence.choose}
          />
        </Part>
        <Part from={causes} what="The causes of death" height={352}>
          <CauseOfDeathChart
            causes={causes.data?.length ? causes.data : NO_CAUSES}
            period={causes.period}
            onPeriodChange={causes.choose}
          />
        </Part>
        <Part from={summary} what="The ages of the patients" height={320}>
          <PatientDemographicsChart {...demographicsOf(summary.data)} />
        </Part>
        <Part tells from={mix} what="The mix of diseases" height={320}>
          <DiseaseMixDonut categories={mix.data ?? NONE} loading={mix.loading} />
        </Part>
        <Part from={summary} what="The communicable diseases" height={320}>
          <CommunicableSurveillanceChart weeks={NONE} data={diseaseWeeks(summary.data)} />
        </Part>
      </div>

      <div className="sp-registers">
        <SurveillancePatientsTable
          {...register<typeof page.patients.tab>(page.patients, {
            columns: 7,
            empty: 'No patients found',
            failed: 'The patients could not be loaded.',
          })}
          rows={page.patients.from.data?.rows ?? NONE}
          onTabChange={tab => page.patients.change({ tab, search: '' })}
          onViewPatient={onViewPatient}
        />
        <BirthsTable
          {...register<typeof page.births.tab>(page.births, {
            columns: 7,
            empty: 'No birth records found',
            failed: 'Unable to load birth records — server error',
          })}
          rows={page.births.from.data?.rows ?? NONE}
          nicuPatients={nicu.data ?? NONE}
          nicuNotice={
            <Loaded from={nicu} failed="The newborn units could not be loaded.">
              {children =>
                children.length === 0 && <EmptyState size="small" title="No NICU Patients Found" />
              }
            </Loaded>
          }
          onTabChange={tab => page.births.change({ tab, page: page.births.page })}
          onViewPatient={onViewPatient}
        />
        <DeathsTable
          {...register<typeof page.deaths.tab>(page.deaths, {
            columns: 8,
            empty: 'No death records found',
            failed: 'The deaths could not be loaded.',
          })}
          rows={page.deaths.from.data?.rows ?? NONE}
          onTabChange={tab => page.deaths.change({ tab })}
          onViewPatient={onViewPatient}
        />
      </div>
    </>
  );
}
