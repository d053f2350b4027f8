/*
 * Puts together the page on the facilities of one category: filters, tiles, daily averages,
 * activity table, map, freshness, census and forecasts. useFacilities holds the chosen area,
 * period and category and loads the data; each part shows its own loading or failure, so one that
 * fails leaves the others readable. The page itself keeps the search text and the steps of placing
 * a facility, which lead from the table to the dialog, on to the map and back to the dialog. A
 * saved position makes the positions load again, and table and map both draw on them.
 */
import { Button, Group, Skeleton } from '@mantine/core';
import {
  IconBed,
  IconBuildingHospital,
  IconChartBar,
  IconNurse,
  IconStethoscope,
  IconUsersGroup,
} from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { byServers } from '#core/http/serverTime';
import type { Fields } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { DateInput } from '#ui/inputs/DateInput';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { NO_CARDS } from '../forecast/forecastRules';
import { NotLoaded } from '../map/MapPanels';
import { rangeText } from '../map/mapRules';
import { facilityPoints, facilityTypeIn } from '../map/pointRules';
import { RegionsMapCard } from '../map/RegionsMapCard';
import { daysIn } from '../services/overviewFigures';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import { DailyAverageSection } from '../shared/DailyAverageSection';
import { PredictiveAnalyticsCard } from '../shared/PredictiveCards';
import { useGeoScope } from '../shared/useGeoScope';
import {
  type ActivityRow,
  activityCsv,
  activityRow,
  activityTiles,
  dailyAverages,
  FACILITY_CATEGORIES,
  type FacilityPosition,
  isGoodRatio,
  PAGE_SIZE,
  positionOf,
} from './activityRules';
import { FacilityActivityCard, FacilityStatCard, GeoFilterBar } from './FacilityCards';
import { bedsOf, FacilityCensusPanel } from './FacilityCensusPanel';
import { FacilityFreshnessPanel } from './FacilityFreshnessPanel';
import { type EditedFacility, SetCoordinatesModal } from './SetCoordinatesModal';
import { useFacilities } from './useFacilities';
import { wholeActivity } from './wholeActivity';
import './facilities.css';

/**
 * The keys must match the labels from activityTiles, or a tile stands without its icon. The same
 * keys give the placeholders while the first activity loads.
 */
const ICONS: Readonly<Record<string, ReactNode>> = {
  'Total Visits': <IconUsersGroup size={20} />,
  Doctors: <IconStethoscope size={20} />,
  Nurses: <IconNurse size={20} />,
  'Support Staff': <IconBed size={20} />,
  Hospitals: <IconBuildingHospital size={20} />,
  Labs: <IconChartBar size={20} />,
};

/**
 * The order is part of the meaning: column number `at` reads counts[at] and told[at] of a row, so
 * doctors are at 0 and visits at 5. Moving or inserting an entry here needs the same change where
 * activityRow fills those lists.
 */
const COUNTS = [
  ['doctors', 'Doctors', 'pink'],
  ['nurses', 'Nurses', 'blue'],
  ['support', 'Support', 'green'],
  ['admin', 'Admin', 'blue'],
  ['departments', 'Depts', 'orange'],
  ['visits', 'Visits', 'orange'],
  ['referrals', 'Referrals', 'blue'],
  ['newPatients', 'New', 'grape'],
  ['appointments', 'Appts', 'blue'],
] as const;

/**
 * Builds the columns from the known positions and the right to edit. Without `onEdit` the position
 * buttons are still there, but disabled. In each column `value` is the plain content and `cell`
 * what is drawn.
 */
const columnsFor = (
  /** Undefined while nobody knows them: a facility would look as if it had none. */
  positions: readonly FacilityPosition[] | undefined,
  onEdit: ((facility: EditedFacility) => void) | undefined,
): Column<ActivityRow>[] => [
  {
    id: 'facility',
    title: 'Facility',
    value: ({ facility }) => facility,
    cell: ({ facility }) => <b>{facility}</b>,
    sortable: false,
  },
  {
    id: 'date',
    title: 'Date',
    value: ({ date }) => date,
    // A silent day keeps its row and says so under the date.
    cell: ({ date, isSilent }) => (
      <span className="surv-fac-date">
        {date}
        {isSilent && <small>no report</small>}
      </span>
    ),
    sortable: false,
  },
  ...COUNTS.map(
    ([id, title, color], at): Column<ActivityRow> => ({
      id,
      title,
      align: 'center',
      sortable: false,
      // A reported zero stays 0; a count that was not told becomes a dash. Both are decided by
      // `told`, since the count alone could not tell them apart.
      value: ({ counts, told }) => (told[at] ? counts[at] : '—'),
      // Nobody has told: in a column of numbers a grey zero reads as none.
      cell: ({ counts, told }) =>
        told[at] ? <Tag color={color}>{counts[at]}</Tag> : <span title="not reported">—</span>,
    }),
  ),
  {
    id: 'ratio',
    title: 'Ratio',
    align: 'center',
    sortable: false,
    value: ({ ratio, isSilent }) => (isSilent ? '—' : ratio),
    // A ratio of '-' and a silent day both end as a dash; otherwise the colour comes from
    // isGoodRatio.
    cell: ({ ratio, isSilent }) =>
      ratio === '-' || isSilent ? '—' : <Tag color={isGoodRatio(ratio) ? 'green' : 'pink'}>{ratio}</Tag>,
  },
  {
    id: 'position',
    title: 'Position',
    align: 'center',
    sortable: false,
    // Unknown positions are treated as an empty list here, so the value is empty both for a place
    // not set and for one not loaded.
    value: row => (positionOf(row, positions ?? []) ? 'set' : ''),
    cell: row => {
      if (!positions) return <span title="The positions of the facilities are not loaded">—</span>;
      // Three cases are kept apart: positions not loaded give a dash, a facility without a place a
      // grey 'Set', one with a place a green 'Edit' whose hint shows four decimals. A row without
      // an id cannot be saved, so its button is disabled.
      const place = positionOf(row, positions);
      const tip = place ? `${place.lat.toFixed(4)}, ${place.lng.toFixed(4)}` : 'No coordinates set';
      return (
        <>
          <Button
            size="compact-xs"
            variant="outline"
            color={place ? 'green' : 'gray'}
            title={tip}
            disabled={!onEdit || !row.id}
            onClick={() =>
              onEdit?.({ id: row.id ?? '', name: row.facility, lat: place?.lat, lng: place?.lng })
            }
            aria-label={`${place ? 'Edit' : 'Set'} the position of ${row.facility}`}
          >
            {place ? 'Edit' : 'Set'}
          </Button>
          <SyncPendingBadge item={place?.record} showText={false} />
        </>
      );
    },
  },
];

/**
 * Counts the rows for the tabs of the map. A row of any other type is counted in none of the four,
 * so the sum can be smaller than the number of rows.
 */
const countsByCategory = (rows: readonly Fields[]) => {
  const of = (type: string) => rows.filter(row => facilityTypeIn(row) === type).length;
  return { hospitals: of('hospital'), clinics: of('clinic'), labs: of('lab'), pharmacies: of('pharmacy') };
};

interface SurveillanceFacilitiesPageProps {
  onViewDetails: () => void;
  onOpenFullMap: () => void;
}

/**
 * One empty list for all renders. A new [] each time would look like a changed prop to the parts
 * that receive it.
 */
const NONE: never[] = [];

/** What the facilities of one kind do, whether they report, and where they are. */
export function SurveillanceFacilitiesPage({
  onViewDetails,
  onOpenFullMap,
}: SurveillanceFacilitiesPageProps) {
  // The choices and the loaded data live in this hook; what is kept below concerns this page
  // alone.
  const section = useFacilities();
  const { countryName } = useGeoScope();
  const { area, period, category, activity, averages, positions, freshness, census, forecast } = section;
  // The facility whose dialog is open; undefined closes it.
  const [edited, setEdited] = useState<EditedFacility>();
  // The facility waiting for a press on the map, while its dialog is away.
  const [placing, setPlacing] = useState<EditedFacility>();
  // The place pressed on the map, handed to the dialog when it opens again.
  const [picked, setPicked] = useState<{ lat: number; lng: number }>();
  const [search, setSearch] = useState('');
  // Without this right `columnsFor` gets no edit function, which disables the buttons.
  const mayPlace = maySurveillance('decide');
  const places = positions.data?.list;

  // The picked place has to go first: the dialog takes over whatever is picked when it opens, so a
  // place meant for the last facility would be filled in for this one.
  const edit = (facility: EditedFacility) => {
    setPicked(undefined);
    setEdited(facility);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: `edit` only sets state
  const columns = useMemo(() => columnsFor(places, mayPlace ? edit : undefined), [places, mayPlace]);
  // The map shows the chosen type alone, though the positions hold other types too. Kept between
  // renders, so typing in the search does not build the markers anew.
  const markers = useMemo(
    () =>
      facilityPoints(positions.data?.rows ?? NONE)
        .filter(({ type }) => type === section.facilityType)
        .map(point => ({ ...point })),
    [positions.data, section.facilityType],
  );

  const exporting = useAction(
    async () => {
      // With nothing loaded this stands for one empty page.
      const { rows = [], totalPages = 1 } = activity.data ?? {};
      const asked = { ...section.asked, facilityType: section.facilityType };
      // The paging is spread last, so it wins over a field of the same name in `asked`.
      const ask = (paging: object) => surveillanceApiClient.getFacilityActivity({ ...asked, ...paging });
      // The table holds one page, but the file is to hold the whole list. With a single page the
      // rows at hand are already everything and no request is made; with more, wholeActivity
      // fetches them under the same filters. If that fails, saveFile is not reached, so no partial
      // list is written.
      const all = totalPages > 1 ? (await wholeActivity(ask)).rows : rows;
      return saveFile({
        name: `facility-activity-${category.toLowerCase()}-${period.to}.csv`,
        content: activityCsv(all),
        type: 'text/csv;charset=utf-8;',
      });
    },
    { done: false, failed: 'The whole list could not be loaded, so no file was made.' },
  );
  // The search narrows the list alone. It stays undefined until the freshness is there, and the
  // panel then gets the shared empty list.
  const found = freshness.data?.filter(({ name }) => holdsTyped(name, search));
  // Counts over all loaded rows rather than `found`, so the bands do not shrink as somebody types.
  // The 0 before loading is not seen, because the panel shows a dash until its data is there.
  const countOf = (status: string) =>
    freshness.data?.filter(row => row.status.toLowerCase() === status).length ?? 0;
  // Before the first load loadedAt is 0 and this is false, which React renders as nothing. The
  // time goes through byServers before it is formatted.
  const isNewest = activity.loadedAt > 0 && `Loaded ${formatTime(byServers(activity.loadedAt))}`;

  // Averages and forecasts tell loading from failure by what they are given. Averages get
  // undefined while loading and an empty list after an error; forecasts get the empty list while
  // loading and NO_CARDS after an error. Data from an earlier load goes before both, so a failed
  // reload does not empty them.
  return (
    <>
      <PageHeader title="Facilities & Analytics" detail={`${category}, ${rangeText(period)}`}>
        <ViewTabs
          label="Category"
          value={category}
          onChange={section.chooseCategory}
          options={FACILITY_CATEGORIES.map(value => ({ value, label: value }))}
        />
      </PageHeader>
      <Group justify="space-between" mb="md" gap="sm">
        <GeoFilterBar
          regions={area.regions}
          districts={area.districts}
          selectedRegion={area.region}
          selectedDistrict={area.district}
          onRegionChange={section.chooseRegion}
          onDistrictChange={code => void section.chooseDistrict(code)}
          locked={area.isDistrictLocked}
          regionLocked={area.isRegionLocked}
          countryName={countryName}
        />
        <Group gap="xs">
          <DateInput
            aria-label="From"
            w={150}
            value={period.from}
            onChange={event =>
              event.target.value && section.choosePeriod({ ...period, from: event.target.value })
            }
          />
          to
          <DateInput
            aria-label="To"
            w={150}
            value={period.to}
            onChange={event =>
              event.target.value && section.choosePeriod({ ...period, to: event.target.value })
            }
          />
        </Group>
      </Group>

      <NotLoaded of={[activity]} what="The activity of the facilities" />
      {(activity.data || activity.loading) && (
        <div className="surv-fac-tiles">
          {activity.data
            ? activityTiles(activity.data).map(tile => (
                <FacilityActivityCard key={tile.label} {...tile} icon={ICONS[tile.label]} />
              ))
            : Object.keys(ICONS).map(label => <Skeleton key={label} height={78} radius="lg" />)}
        </div>
      )}
      <Below of={[activity, averages, freshness, census]}>
        <div className="surv-fac-stack">
          <DailyAverageSection
            stats={
              averages.data ? dailyAverages(averages.data, daysIn(period)) : averages.error ? NONE : undefined
            }
            facilityType={section.averageType}
            onFacilityTypeChange={section.setAverageType}
            notice={<NotLoaded of={[averages]} what="The daily averages" />}
          />
          <PageCard
            title="Facility activity"
            flush
            tools={
              <Group gap="sm">
                <small>{isNewest}</small>
                <small>Colours only tell the columns apart</small>
                <SaveFileButton of={exporting} size="xs" disabled={!activity.data?.rows.length} />
              </Group>
            }
          >
            <ActionError of={exporting} />
            <Loaded from={activity} failed="The activity of the facilities could not be loaded.">
              {({ rows, total }) => (
                <div className="surv-fac-table">
                  <DataTable
                    label="Facility activity"
                    rows={rows.map(activityRow)}
                    columns={columns}
                    rowKey={row => `${row.id ?? row.facility} ${row.date}`}
                    pages={{
                      page: section.page,
                      size: PAGE_SIZE,
                      total,
                      onPage: section.setPage,
                    }}
                    empty="No facility has told anything of these days"
                  />
                </div>
              )}
            </Loaded>
          </PageCard>
          <RegionsMapCard
            locations={markers}
            activeTab={category}
            onTabChange={section.chooseCategory}
            tabCounts={positions.data && countsByCategory(positions.data.rows)}
            regions={area.regions}
            selectedRegion={area.region}
            onRegionChange={section.chooseRegion}
            districts={area.districts}
            selectedDistrict={area.district}
            onDistrictChange={code => void section.chooseDistrict(code)}
            onOpenFullMap={onOpenFullMap}
            placingFacility={placing && { facility: placing }}
            onPlaceLocation={(lng, lat) => {
              // The map hands over longitude first; naming the fields here keeps the two from
              // being swapped.
              setPicked({ lat, lng });
              // Opens the dialog again for the facility that was being placed. `placing` still has
              // the value of this render, so emptying it in the next step does not touch what is
              // passed here.
              setEdited(placing);
              setPlacing(undefined);
            }}
            onCancelPlacement={() => setPlacing(undefined)}
            failed={
              positions.error && !positions.data
                ? 'The positions of the facilities could not be loaded.'
                : undefined
            }
          />
          <FacilityFreshnessPanel
            data={found ?? NONE}
            summary={{ fresh: countOf('fresh'), stale: countOf('stale'), offline: countOf('offline') }}
            search={search}
            onSearch={setSearch}
            activeCategory={category}
            onCategoryChange={section.chooseCategory}
            selectedDate={period}
            onDateChange={section.choosePeriod}
            from={freshness}
          />
          <Loaded from={census} failed="The census could not be loaded.">
            {told => (
              <div className="surv-fac-flow">
                <FacilityCensusPanel data={told} days={rangeText(period)} />
                <FacilityStatCard
                  label="Beds"
                  subLabel={`of all facilities, ${rangeText(period)}`}
                  typeLabel="Total Beds"
                  {...bedsOf(told)}
                  icon={<IconBed size={18} />}
                  color="#3B82F6"
                />
              </div>
            )}
          </Loaded>
          <div>
            <NotLoaded of={[forecast]} what="The forecasts" />
            <PredictiveAnalyticsCard
              insights={forecast.data ?? (forecast.error ? NO_CARDS : NONE)}
              onViewDetails={onViewDetails}
              selectedDate={period}
              onDateChange={section.choosePeriod}
            />
          </div>
        </div>
      </Below>
      {edited && (
        <SetCoordinatesModal
          facility={edited}
          countryCode={section.countryCode}
          picked={picked}
          onClose={() => setEdited(undefined)}
          onSaved={() => void positions.reload()}
          onPick={() => {
            // The way to the map: the facility moves from `edited` to `placing`, which closes the
            // dialog and gives the map card something to place. Cancelling there empties `placing`
            // and leaves the dialog closed.
            setPlacing(edited);
            setEdited(undefined);
          }}
        />
      )}
    </>
  );
}
