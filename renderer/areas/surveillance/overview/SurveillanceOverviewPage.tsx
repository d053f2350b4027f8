/*
 * Puts together the surveillance overview: choices of area and period at the top, then alerts and
 * risks, then maps, charts and tables. Most figures and choices come from one hook, useOverview,
 * and are passed down, while the programme panel and the regional comparison load their own.
 * Drawing goes in two stages, because the lower blocks appear only when the upper ones have
 * settled and nothing can push them down any more. Failures are told block by block, so one part
 * that did not come leaves the others in use.
 */
import { Alert, Button, Select, Skeleton, Table } from '@mantine/core';
import type { ReactNode } from 'react';
import { asText, type Fields } from '#core/kit/answers';
import { Loaded, LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAllMixed } from '#ui/data/useAllThere';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox } from '#ui/page/Toolbar';
import { areaOptions } from '../map/areaOptions';
import { RegionsMapCard } from '../map/RegionsMapCard';
import { storedSurveillanceUser } from '../services/surveillanceSession';
import { formatSurveillanceDate } from '../shared/surveillanceDates';
import { useGeoScope } from '../shared/useGeoScope';
import { BirthsDeathsChart } from './BirthsDeathsChart';
import { DailyActivitiesTable } from './DailyActivitiesTable';
import { averageTiles, headlineTiles } from './headlineRules';
import {
  ActivityBars,
  CauseOfDeathBreakdownCard,
  DailyCensusPanel,
  DiseaseDistributionCard,
  FacilityCoverageStrip,
  OutbreakRiskByDistrictCard,
} from './overviewCards';
import { activityBars } from './overviewRules';
import { ProgrammePerformancePanel } from './ProgrammePerformancePanel';
import { QuickAlertsCard, useQuickAlerts } from './QuickAlertsCard';
import { RegionalComparisonTable } from './RegionalComparisonTable';
import { OVERVIEW_PERIODS, useOverview } from './useOverview';
import './overview.css';

interface SurveillanceOverviewPageProps {
  onOpenFullMap: () => void;
  onViewProgrammes: (programme?: string) => void;
  onOpenAlerts: (wanted: Fields) => void;
}

/**
 * From the style that averageTiles gives a tile to a colour name. A tile without a style gets no
 * colour.
 */
const AVERAGE_COLORS = { success: 'good', danger: 'critical', pending: 'warning' };

/** A card whose rows come by themselves: it says so when they could not be loaded, and when there are none. */
function ListCard<T>(props: {
  title: string;
  from: LoadedState<T[]>;
  empty: string;
  /**
   * Called with the rows once there are some. It has to draw a complete card, since in the usual
   * case nothing is put around it.
   */
  children: (rows: T[]) => ReactNode;
}) {
  const { title, from, empty, children } = props;
  const rows = from.data;
  // The card of the rows brings its own frame and title.
  if (rows && rows.length > 0 && !from.error) return children(rows);
  // Reached while waiting, after an error, or with an empty list. The title is needed here because
  // the card that would have brought it is not drawn.
  return (
    <PageCard title={title} flush>
      <Loaded from={from} failed={`${title}: this could not be loaded.`} empty={empty}>
        {children}
      </Loaded>
    </PageCard>
  );
}

/** What an officer sees first in the morning: can the figures be believed, what is new, what rises, and where. */
export function SurveillanceOverviewPage(props: SurveillanceOverviewPageProps) {
  const { onOpenFullMap, onViewProgrammes, onOpenAlerts } = props;
  const { countryName, isFacilityScope } = useGeoScope();
  // The choices beside the title end at districts.
  const facility = isFacilityScope && asText(storedSurveillanceUser()?.facilityName);
  // Holds the area, period, tab, search and page, along with the loads that depend on them. The
  // controls below only call its functions and keep nothing themselves.
  const page = useOverview();
  // Called here and not inside the card, because the state of these alerts decides below whether
  // the page is in place.
  const quick = useQuickAlerts();
  const { area, parts, activity, places } = page;
  // What stands above it would push the map away from under somebody's pointer.
  const isInPlace = useAllMixed(parts, quick.alerts, page.risks);
  // The programme panel and the comparison begin their own requests only when this turns true and
  // they are mounted. Were it to turn false again, they would be unmounted and lose the period,
  // grouping and programme chosen in them.
  const isWhole = page.isWhole && isInPlace;
  const days = `${formatSurveillanceDate(page.from, 'short')} to ${formatSurveillanceDate(page.to, 'short')}`;

  // Gives a warning for one part of the overview, or nothing if that part did not fail. With an
  // older answer still on screen it says "refreshed", without one "loaded". The button asks for
  // all the parts again, as they are loaded together.
  const failed = (name: keyof NonNullable<typeof parts.data>, what: string) =>
    parts.data?.[name].failed && (
      <Alert color="red" role="alert" p="xs" mb="xs">
        {what} could not be {parts.data[name].answer === undefined ? 'loaded' : 'refreshed'}.{' '}
        <Button
          size="compact-xs"
          variant="subtle"
          color="red"
          loading={parts.refreshing}
          onClick={parts.reload}
        >
          Try again
        </Button>
      </Alert>
    );

  // Figures of the former kind of facility would be read as those of the new one.
  const tiles = activity.former ? undefined : activity.data && headlineTiles(activity.data.read);
  // Null says that the figures failed and none are there, undefined that they are still awaited.
  // The placeholder tiles pass this on as their value, so that a failure is not shown as endless
  // waiting.
  const unknown = activity.error && !activity.data ? null : undefined;
  // Called as a plain function and not used as a component. It is made anew at each drawing, so as
  // a component it would count as a new type each time, and the panels inside would be remounted
  // and lose their state. The births and deaths chart is left out only when its part failed and no
  // series is there. Patient activity has a third case: an answer without totals says that there
  // were no reports.
  const further = () => (
    <>
      <RegionsMapCard
        locations={places.data ?? []}
        activeTab={page.mapTab}
        onTabChange={page.setMapTab}
        tabs={page.tabs}
        tabCounts={page.counts}
        // Whoever sees one area alone has nothing to choose.
        regions={area.isRegionLocked ? undefined : area.regions}
        selectedRegion={area.region}
        onRegionChange={page.chooseRegion}
        districts={area.isDistrictLocked ? undefined : area.districts}
        selectedDistrict={area.district}
        onDistrictChange={area.isDistrictLocked ? undefined : page.chooseDistrict}
        onOpenFullMap={onOpenFullMap}
        failed={
          places.error && !places.data ? 'The positions of the facilities could not be loaded.' : undefined
        }
      />
      <ProgrammePerformancePanel onViewProgrammes={onViewProgrammes} />

      <div>
        {failed('trend', 'Births and deaths')}
        {(page.series || !parts.data?.trend.failed) && <BirthsDeathsChart {...page.series} />}
      </div>
      <div className="so-stack">
        <div>
          {failed('census', 'The daily census')}
          {parts.data?.census.answer !== undefined && (
            <DailyCensusPanel data={parts.data.census.answer} days={days} />
          )}
        </div>
        <div>
          {failed('activity', 'The patient activity')}
          {page.totals && <ActivityBars bars={activityBars(page.totals)} days={days} />}
          {parts.data?.activity.answer !== undefined && !page.totals && (
            <PageCard title="Patient Activity">No reports from {days}</PageCard>
          )}
        </div>
      </div>
      <ListCard title="Disease Distribution" from={page.mix} empty="No cases in this period">
        {rows => <DiseaseDistributionCard data={rows} />}
      </ListCard>
      <ListCard title="Cause of Death Breakdown" from={page.causes} empty="No deaths in this period">
        {rows => <CauseOfDeathBreakdownCard data={rows} />}
      </ListCard>
    </>
  );
  // Also called as a function, for the same reason. Until the headline figures are there, six
  // named placeholders with a non-breaking space as detail hold the height of the tiles. The empty
  // row of the activities has three readings: an answer without rows, worded by whether a search
  // is on; a failure with a retry; or still loading. The averages are blanked while they belong to
  // the former tab, but their labels stay.
  const lower = () => (
    <>
      <RegionalComparisonTable />

      <StatTiles
        tiles={
          tiles
            ? tiles.map(({ title, value, trend, isTrendTold }) => ({
                label: title,
                value,
                detail: isTrendTold ? trend : 'Change not reported',
              }))
            : ['Total Visits', 'Doctors', 'Nurses', 'Support Staff', 'Hospitals', 'Labs'].map(label => ({
                label,
                value: unknown,
                detail: '\u00a0',
              }))
        }
      />
      <DailyActivitiesTable
        data={activity.data?.rows ?? []}
        activeTab={page.tab}
        onTabChange={page.chooseTab}
        tabs={page.tabs}
        page={page.page}
        totalPages={activity.data?.totalPages}
        onPageChange={page.setPage}
        tools={<SearchBox value={page.search} onChange={page.changeSearch} placeholder="Search facilities" />}
        notice={activity.data && <Oldness from={activity} />}
        isFormer={activity.former}
        emptyRow={
          <Table.Tr>
            <Table.Td colSpan={12}>
              {activity.data ? (
                <EmptyState
                  size="small"
                  title={page.search.trim() ? 'No facility matches' : 'No activity in this period'}
                />
              ) : activity.error ? (
                <LoadFailed
                  error={activity.error}
                  what="The daily activities could not be loaded."
                  onRetry={activity.reload}
                  busy={activity.refreshing}
                />
              ) : (
                'Loading…'
              )}
            </Table.Td>
          </Table.Tr>
        }
      />
      {activity.data && (
        <PageCard title="Daily averages">
          <StatTiles
            flat
            most={7}
            tiles={averageTiles({ averages: activity.data.read.averages, fields: activity.data.fields }).map(
              ({ label, value, style }) => ({
                label,
                value: activity.former ? undefined : value,
                color: style && AVERAGE_COLORS[style],
              }),
            )}
          />
        </PageCard>
      )}
    </>
  );
  // The same options fill the two choices and give the name shown in the heading.
  const regions = areaOptions(area.regions, 'region');
  const districts = areaOptions(area.districts, 'district');
  // The district is looked for first because it is the narrower of the two: with both chosen, the
  // heading names the district. A code that is in neither list leaves this undefined.
  const chosen =
    districts.find(({ value }) => value === area.district) ??
    regions.find(({ value }) => value === area.region);
  // A facility's own name goes before any chosen area. Outside facility scope, or with an empty
  // name, the heading falls through to the chosen area with its country, and then to the country
  // alone.
  const place = facility || (chosen ? `${chosen.label}, ${countryName}` : countryName);
  // An empty text stands for "all" in both choices, so a null from Select is turned into one. A
  // district can be chosen only after a region. The coverage strip is held back when its part
  // failed and the total is 0, because that zero would read as a country without facilities.
  return (
    <div className="so-all">
      <PageHeader title="Overview" detail={`${place} · ${days}`}>
        <Select
          aria-label="Region"
          w={150}
          allowDeselect={false}
          disabled={area.isRegionLocked}
          data={[{ value: '', label: 'All Regions' }, ...regions]}
          value={area.region}
          onChange={code => page.chooseRegion(code ?? '')}
        />
        <Select
          aria-label="District"
          w={170}
          allowDeselect={false}
          disabled={area.isDistrictLocked || !area.region}
          data={[{ value: '', label: 'All Districts' }, ...districts]}
          value={area.district}
          onChange={code => page.chooseDistrict(code ?? '')}
        />
        <PeriodPicker value={page.period} onChange={page.choosePeriod} presets={OVERVIEW_PERIODS} />
      </PageHeader>

      {parts.loading && <Skeleton height={58} mb="md" radius="lg" animate={false} />}
      {parts.data && <Oldness from={parts} />}
      {failed('coverage', 'The coverage of the facilities')}
      {page.coverage && (page.coverage.total > 0 || !parts.data?.coverage.failed) && (
        <FacilityCoverageStrip coverage={page.coverage} />
      )}
      <div className="so-page">
        <QuickAlertsCard of={quick} onOpen={onOpenAlerts} />
        <ListCard
          title="Outbreak Risk by District"
          from={page.risks}
          empty="No district reports more cases than usual"
        >
          {rows => <OutbreakRiskByDistrictCard data={rows} />}
        </ListCard>
        {isWhole && further()}
      </div>
      {isWhole && lower()}
    </div>
  );
}
