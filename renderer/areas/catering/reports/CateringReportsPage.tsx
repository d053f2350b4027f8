/*
 * Shows a supervisor the kitchen's server reports, with their parameters, mailing and schedule,
 * and everybody else the page for today. The catalogue is split into two groups, and the shared
 * reports component does the rest, calling back for starting values, fields and whether it has to
 * wait. Stock, requisitions and requests are loaded here only to fill the choices.
 */
import { Select } from '@mantine/core';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import type { ReportParam } from '#ui/server-reports/reportParams';
import type { ServerReport } from '#ui/server-reports/reportService';
import { ServerReports } from '#ui/server-reports/ServerReports';
import type { ScreenProps } from '#ui/shell/screen';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { CateringTodayPage } from '../today/CateringTodayPage';
import { CATERING_MEALS, CATERING_REPORT_CATALOGUE, mealLabel } from '../vocabulary';
import { cateringMail } from './reportMail';

/**
 * Each entry falls on one side, by whether it names a paper form, so the two groups together hold
 * the whole catalogue without repeats. The form's name moves to `note`, which stays undefined for
 * reports without one.
 */
const reportsWith = (hasForm: boolean): ServerReport[] =>
  CATERING_REPORT_CATALOGUE.filter(({ form }) => Boolean(form) === hasForm).map(({ form, ...report }) => ({
    ...report,
    note: form,
  }));
const GROUPS = [
  { caption: 'Paper forms', reports: reportsWith(true) },
  { caption: 'Velto reports', reports: reportsWith(false) },
];

interface Choice {
  value: string;
  label: string;
}

/**
 * Makes a report parameter from a plain list: `first` says what it starts with, and the field is a
 * select that cannot be emptied by picking the same entry again.
 */
const chosenFrom = (
  label: string,
  data: readonly Choice[],
  first: ReportParam['first'],
  w: number,
): ReportParam => ({
  first,
  // Mantine's select can report null, while the value of a parameter is text, so null becomes the
  // empty choice.
  field: (value, onChange) => (
    <Select
      aria-label={label}
      w={w}
      searchable
      allowDeselect={false}
      data={[...data]}
      value={value}
      onChange={chosen => onChange(chosen ?? '')}
    />
  ),
});

interface CateringReportsPageProps extends ScreenProps {
  /** What opens first. */
  report?: string;
}

/** Every report of the kitchen, and those that are sent by themselves. They are the supervisor's; others see the day. */
export function CateringReportsPage(props: CateringReportsPageProps) {
  // Decided before `Reports` is mounted, so its three lists are loaded for a supervisor only.
  return useKitchen().isSupervisor ? <Reports {...props} /> : <CateringTodayPage {...props} />;
}

function Reports({ report = 'meal-count' }: CateringReportsPageProps) {
  const { boot, tz, settings } = useKitchen();
  const clock = useFacilityClock(tz);
  const stock = useLoaded({ load: cateringService.stockItems });
  const orders = useLoaded({ load: cateringService.requisitions });
  const requests = useLoaded({ load: cateringService.listRequests });

  // Until the lists arrive the choices are empty, and the fields show just their "none" entry.
  const orderChoices = (orders.data ?? []).map(({ _id, number }) => ({ value: _id, label: number }));
  const requestChoices = (requests.data?.rows ?? []).map(({ _id, number, occasion }) => ({
    value: _id,
    label: `${number}, ${occasion}`,
  }));
  // The empty value means "all" for wards and items. For `id` it means that nothing is chosen yet,
  // and `waitsFor` then holds the report back.
  const none = (label: string) => ({ value: '', label });
  // One parameter, `id`, serves two kinds of record, so the report's key picks the list:
  // requisitions for "requisition", requests for every other key.
  const idOf = (key: string) =>
    key === 'requisition'
      ? chosenFrom('Requisition', [none('Choose a requisition'), ...orderChoices], () => '', 200)
      : chosenFrom('Request', [none('Choose a request'), ...requestChoices], () => '', 240);
  return (
    <ServerReports
      detail="Print, save, export or email any report. Every send is logged with the document."
      groups={GROUPS}
      first={report}
      today={clock.day}
      params={{
        meal: chosenFrom(
          'Meal',
          CATERING_MEALS.map(value => ({ value, label: mealLabel(value) })),
          () => 'lunch',
          130,
        ),
        wardId: chosenFrom(
          'Ward',
          [none('All wards'), ...(boot?.wards ?? []).map(({ _id, name }) => ({ value: _id, label: name }))],
          () => '',
          200,
        ),
        itemId: chosenFrom(
          'Item',
          [
            none('All items'),
            ...(stock.data?.items ?? []).map(({ _id, name }) => ({ value: _id, label: name })),
          ],
          () => '',
          200,
        ),
        id: {
          // Starts with the first record of the matching list. While that list is loading or empty
          // this is '', and the page asks for a choice.
          first: key => (key === 'requisition' ? orderChoices : requestChoices)[0]?.value ?? '',
          field: (value, onChange, key) => idOf(key).field(value, onChange, key),
        },
      }}
      waitsFor={({ params }, values) =>
        params.includes('id') && !values.id ? 'Choose which one to show.' : ''
      }
      service={cateringService}
      mail={cateringMail(settings)}
      schedule={{
        first: { cadence: 'monthly', at: '07:00', dayOfWeek: 4, dayOfMonth: 1 },
        report: 'meal-count',
        note: "Monthly reports cover the month before and weekly ones the last seven days. A weekly menu sends next week's menu.",
      }}
      note="Every report prints in the layout of its paper form and carries the facility header and signature lines from Settings."
    />
  );
}
