import { Checkbox, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { asText, firstOf, isRecord, listOf } from '#core/kit/answers';
import { pageWhere } from '#core/kit/pageWhere';
import { daysOfPeriod, lastDays } from '#core/kit/periods';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { download } from '#ui/files/saveFile';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageHeader } from '#ui/page/PageHeader';
import { Register } from '#ui/table/Register';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { latestDay } from '../../services/surveillanceDays';
import { type SurveillanceEvent, surveillanceEventOf } from '../../services/surveillanceEvent';
import { useGeoScope } from '../../shared/useGeoScope';
import { type SurveillanceNames, useSurveillanceNames } from '../../shared/useSurveillanceNames';
import { EventDetailModal } from './EventDetailModal';
import { EventSource } from './EventSource';
import {
  EVENT_LOG_SOURCES,
  eventLogCsv,
  exportedEvents,
  formatEventDate,
  nameOfCode,
  programmeColour,
  relativeEventAge,
  shortFacilityName,
  utcDay,
} from './eventLogRules';
import '../audit.css';

const PERIODS = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: 'last-7', label: 'Last 7 days', days: lastDays(7) },
  { value: 'last-30', label: 'Last 30 days', days: lastDays(30) },
  { value: 'last-90', label: 'Last 90 days', days: lastDays(90) },
];

const FIRST = {
  period: 'last-7',
  sourceType: '',
  programCode: '',
  severe: false,
  regionCode: '',
  districtCode: '',
  facilityId: '',
  facilityType: '',
  hideZero: false,
};
export type EventLogFilters = typeof FIRST;

const FACILITY_TYPES = [
  { value: 'hospital', label: 'Hospitals' },
  { value: 'clinic', label: 'Clinics' },
  { value: 'lab', label: 'Labs' },
  { value: 'pharmacy', label: 'Pharmacies' },
];
const EXPORTED = 1000;

/** What the server is asked for; a filter that narrows nothing is not sent. */
function askedFor({ period = FIRST.period, severe, hideZero: _here, ...filters }: Partial<EventLogFilters>) {
  const days = daysOfPeriod(period, PERIODS, latestDay());
  return { from: days?.start, to: days?.end, ...(severe && { severityFlag: true }), ...filters };
}

const loadEvents = (
  { page, limit, search: _s, sortBy: _b, sortOrder: _o, ...filters }: RegisterQuery<EventLogFilters>,
  signal?: AbortSignal,
) =>
  pageWhere(
    async (at, many) => {
      const query = { page: at, limit: many, ...askedFor(filters) };
      return surveillanceEventOf.page(await surveillanceApiClient.getEvents(query, { signal }));
    },
    { page, limit },
    filters.hideZero ? event => event.countValue !== 0 : undefined,
  );

const columnsWith = (names: SurveillanceNames) => [
  {
    id: 'sourceType',
    title: 'Source',
    cell: (event: SurveillanceEvent) => <EventSource source={event.sourceType} />,
  },
  {
    id: 'programCode',
    title: 'Programme',
    value: (event: SurveillanceEvent) => nameOfCode(event.programCode, names),
    cell: (event: SurveillanceEvent) => (
      <span className="sa-programme">
        <i style={{ background: programmeColour(event.programCode) }} />
        {nameOfCode(event.programCode, names) || '—'}
        {event.indicatorCode && event.indicatorCode !== event.programCode && (
          <small>{nameOfCode(event.indicatorCode, names)}</small>
        )}
      </span>
    ),
  },
  {
    id: 'eventDate',
    title: 'Date',
    cell: (event: SurveillanceEvent) => (
      <>
        {formatEventDate(event.eventDate)} <small>{relativeEventAge(event.eventDate)}</small>
      </>
    ),
  },
  {
    id: 'facility',
    title: 'Facility',
    value: (event: SurveillanceEvent) => shortFacilityName(event, names),
    whole: true,
  },
  {
    id: 'regionCode',
    title: 'Region',
    value: (event: SurveillanceEvent) => inWords(event.regionCode || event.districtCode) || '—',
  },
  { id: 'countValue', title: 'Count', value: (event: SurveillanceEvent) => event.countValue ?? 0 },
  {
    id: 'severityFlag',
    title: 'Severity',
    cell: (event: SurveillanceEvent) => (event.severityFlag ? <Tag color="critical">Severe</Tag> : '—'),
  },
  { id: 'notes', title: 'Notes', value: (event: SurveillanceEvent) => event.notes || '—' },
];

/** The districts of a region, or of the whole country. */
function useDistrictOptions(regionCode: string) {
  const { data = [] } = useLoaded({
    choice: [regionCode],
    load: async signal =>
      listOf(await surveillanceApiClient.getDistricts(regionCode || undefined, { signal }), 'districts')
        .filter(isRecord)
        .map(({ code, id, name }) => ({
          value: asText(firstOf(code, id)),
          label: asText(firstOf(name, code)),
        })),
  });
  return data;
}

/** What facilities, laboratories, pharmacies and general practitioners have reported, event by event. */
export function EventLogPage() {
  const { countryCode, districts: regions } = useGeoScope();
  const names = useSurveillanceNames();
  const columns = useMemo(() => columnsWith(names), [names]);
  const register = useRegister({
    name: `surveillance events ${countryCode}`,
    choice: [countryCode],
    load: loadEvents,
    filters: FIRST,
    ordered: true,
    every: 60_000,
  });
  const districts = useDistrictOptions(register.filters.regionCode);
  const [shown, setShown] = useState<SurveillanceEvent>();
  const open = useAction(
    async (row: SurveillanceEvent) => {
      // What the row has is better than nothing.
      const answer = await surveillanceApiClient.getEventById(row._id).catch(() => undefined);
      const found = answer === undefined ? row : surveillanceEventOf.written(answer);
      setShown(found._id ? found : row);
    },
    { done: false },
  );
  const exportEventLogCsv = useAction(
    async () => {
      const query = { page: 1, limit: EXPORTED, ...askedFor(register.filters) };
      const { rows, total = rows.length } = surveillanceEventOf.page(
        await surveillanceApiClient.getEvents(query),
      );
      const events = exportedEvents(rows, register.filters.hideZero);
      const file = new Blob([eventLogCsv(events, names)], { type: 'text/csv;charset=utf-8' });
      download(file, `event-log-${utcDay()}.csv`);
      if (total > rows.length)
        Toast.warning(
          `The file holds the first ${rows.length.toLocaleString('en')} of ${total.toLocaleString('en')} events. Choose a shorter period for the others.`,
          8000,
        );
    },
    {
      done: false,
      failed: 'The events could not be exported.',
      onFailed: () => Toast.error('The events could not be exported.'),
    },
  );
  const days = daysOfPeriod(register.filters.period, PERIODS, latestDay());

  return (
    <>
      <PageHeader
        title="Event Log"
        detail={days && `Events of ${formatEventDate(days.start)} to ${formatEventDate(days.end)}`}
      />
      <Register
        of={register}
        label="Events"
        columns={columns}
        named={names.isThere}
        onOpen={row => void open.run(row)}
        openLabel=""
        empty="No events in this period"
        tools={<SaveFileButton of={exportEventLogCsv} />}
      >
        <PeriodPicker presets={PERIODS} {...register.field('period')} />
        <Select
          aria-label="Source"
          placeholder="Source"
          w={130}
          clearable
          data={Object.entries(EVENT_LOG_SOURCES).map(([value, { label }]) => ({ value, label }))}
          {...register.field('sourceType')}
        />
        <Select
          aria-label="Programme"
          placeholder="Programme"
          w={190}
          clearable
          searchable
          data={names.programmeOptions}
          {...register.field('programCode')}
        />
        <Select
          aria-label="Region"
          placeholder="Region"
          w={140}
          clearable
          searchable
          data={regions.map(({ code, name }) => ({ value: code, label: name }))}
          value={register.filters.regionCode || null}
          // A district of another region would answer nothing.
          onChange={regionCode => register.set({ regionCode: regionCode ?? '', districtCode: '' })}
        />
        <Select
          aria-label="District"
          placeholder="District"
          w={160}
          clearable
          searchable
          data={districts}
          {...register.field('districtCode')}
        />
        <Select
          aria-label="Facility type"
          placeholder="Facility type"
          w={140}
          clearable
          data={FACILITY_TYPES}
          {...register.field('facilityType')}
        />
        <Select
          aria-label="Facility"
          placeholder="Facility"
          w={210}
          clearable
          searchable
          limit={80}
          data={names.facilityOptions}
          {...register.field('facilityId')}
        />
        <Checkbox
          label="Severe only"
          checked={register.filters.severe}
          onChange={event => register.set({ severe: event.currentTarget.checked })}
        />
        <Checkbox
          label="Hide zero counts"
          checked={register.filters.hideZero}
          onChange={event => register.set({ hideZero: event.currentTarget.checked })}
        />
      </Register>
      <EventDetailModal
        event={shown}
        programmeMap={names.codes}
        facilityMap={names.facilities}
        onClose={() => setShown(undefined)}
      />
    </>
  );
}
