/*
 * Lists a doctor's orders with filters, and opens one of them in a side panel where it can be
 * stopped or referred. The kept filters are turned into a request, its answer becomes rows, and
 * states changed on this page are laid over those rows until a load made with a connection clears
 * them. The table and the panel both draw from these rows, so an action shows in both at once.
 * Stopping and referring go through the pharmacy's services and leave a mark and a notice here.
 */
import { Alert, Button, Group, Select, Text } from '@mantine/core';
import { useDebouncedCallback } from '@mantine/hooks';
import { useMemo, useState } from 'react';
import { isOver } from '#areas/patients/shared/orders/orderTab';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import type { ReferredOrder } from '#areas/pharmacy/services/pharmacyService';
import { ORDER_PRIORITY_OPTIONS } from '#areas/pharmacy/vocabulary';
import { isRecord } from '#core/kit/answers';
import { daysOfPeriod } from '#core/kit/periods';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientCell } from '#ui/people/PatientCell';
import { patientName } from '#ui/people/patientFacts';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { loadDoctorOrders } from './loadDoctorOrders';
import { NewOrderButton } from './NewOrderButton';
import { OrderPanel } from './OrderPanel';
import { OrdersErrorBoundary } from './OrdersErrorBoundary';
import {
  canReferOut,
  canReroute,
  isHandedOut,
  ORDER_TYPE_TABS,
  type OrderFilters,
  type OrderRow,
  stateColor,
  stateLabel,
} from './orderRows';
import { ReferOutDialog } from './ReferOutDialog';
import { referralNotice } from './referralNotice';

/**
 * A component of its own because the picture comes from a hook, which may not be called from a
 * column's cell function.
 */
const Patient = ({ of: row }: { of: OrderRow }) => (
  <PatientCell patient={row.patient} picture={useStoredPicture(row.avatar).address} />
);

/**
 * In several columns the value is plain text while the cell draws a tag or a second line. Both
 * have to be derived from the same field, or the table would show something other than what it
 * holds.
 */
const COLUMNS: Column<OrderRow>[] = [
  {
    id: 'patient',
    title: 'Patient',
    value: row => patientName(row.patient),
    cell: row => <Patient of={row} />,
  },
  { id: 'details', title: 'Order', value: row => row.orderDetails, whole: true },
  { id: 'number', title: 'Order no.', value: row => row.number },
  {
    id: 'type',
    title: 'Kind',
    value: row => row.orderType,
    cell: row => (
      <>
        {row.orderType}
        {row.visitType && (
          <Text span display="block" size="xs" c="gray.7">
            {row.visitType}
          </Text>
        )}
      </>
    ),
  },
  {
    id: 'priority',
    title: 'Priority',
    value: row => row.priority || '—',
    // Once it is done nobody has to hurry.
    cell: row => (
      <Tag color={(!isOver(row.orderState) && usualColor(row.priority)) || 'neutral'}>
        {row.priority || '—'}
      </Tag>
    ),
  },
  { id: 'date', title: 'Date', value: row => new Date(row.time), cell: row => row.orderDate || '—' },
  {
    id: 'state',
    title: 'State',
    value: row => stateLabel(row.orderState),
    cell: row => <Tag color={stateColor(row.orderState)}>{stateLabel(row.orderState)}</Tag>,
  },
];

/** Beside the open order there is room for what tells the rows apart. */
const NARROW = COLUMNS.filter(({ id }) => ['patient', 'details', 'state'].includes(id));

/**
 * The select's answer is cast to the group type without a check, so each value here has to be one
 * that the order filters know.
 */
const GROUPS = [
  { value: 'all', label: 'All states' },
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'completed', label: 'Completed' },
];
const PRIORITIES = [
  { value: 'all', label: 'All priorities' },
  ...ORDER_PRIORITY_OPTIONS.map(({ value, short }) => ({ value, label: short })),
];
/**
 * The filters at the start, and also the measure of whether anything is filtered. That comparison
 * is made on the JSON text, so the order of the keys counts; `set` keeps it by spreading changes
 * over the earlier object.
 */
const FIRST = {
  group: 'all' as OrderFilters['group'],
  type: 'all',
  priority: 'all',
  period: 'all',
  text: '',
};
/**
 * Shown when the answer to a stop carries `_isLocal`, so that nobody takes a queued stop for one
 * that the server has.
 */
const QUEUED = "No connection — discontinuing this order was queued and will sync when you're back online.";

/** What the signed-in doctor ordered, of every kind and from both servers. */
export function DoctorOrdersPage({ onNavigate }: Pick<ScreenProps, 'onNavigate'>) {
  // The filters are kept under this name, and the search box below starts from the kept text, so
  // that the box and the list agree when the page is opened again.
  const [filters, setFilters] = useKept('doctor orders', FIRST);
  const [typed, setTyped] = useState(filters.text);
  // States by order id that were set here after the last load. They cover what was loaded, which
  // may still hold the earlier state.
  const [changed, setChanged] = useState<Readonly<Record<string, string>>>({});
  const [notice, setNotice] = useState('');
  const [referred, setReferred] = useState<OrderRow>();
  const prompt = usePrompt();
  const set = (changes: Partial<typeof FIRST>) => setFilters(before => ({ ...before, ...changes }));
  // Each key press changes the box at once, but the filter follows only after 300 ms without
  // typing, so a word does not cost one request per letter.
  const search = useDebouncedCallback((text: string) => set({ text }), 300);

  // The period is taken out and replaced by its first and last day, because the request works with
  // dates. A period without days gives two empty strings, which stand for no limit.
  const { period, ...others } = filters;
  const days = daysOfPeriod(period);
  const asked = { ...others, from: days?.start ?? '', to: days?.end ?? '' };
  const ofAllKinds = { ...asked, type: 'all' };
  // The kinds are counted, so all of them are asked for; only where they are cut the chosen one alone.
  const [cutAt, setCutAt] = useState('');
  // The note holds for exactly one set of filters. Say the request for all kinds is cut: with
  // "all" chosen nothing more is asked, since both requests read the same; with one kind chosen
  // that kind is asked for alone. Another search text or period no longer matches the note, so all
  // kinds are asked for again.
  const isCut = cutAt === JSON.stringify(ofAllKinds);
  const wanted = isCut ? asked : ofAllKinds;
  const orders = useLoaded({
    view: [JSON.stringify(wanted)],
    // The cut is noted only from an answer for all kinds. An answer for one kind may be complete
    // although the whole is not, and must not change the note.
    load: async signal => {
      const found = await loadDoctorOrders(wanted, signal);
      if (wanted.type === 'all' && found.found > found.came) setCutAt(JSON.stringify(wanted));
      // Without a connection the device's copy comes again, which knows nothing of what waits to be sent.
      if (getIsNetworkAvailable()) setChanged({});
      return found;
    },
    changes: ['orders', 'prescriptions', 'medications', 'lab-orders', 'lab-requests', 'imaging-requests'],
  });
  // Only the state is replaced, and on a copy, so the loaded rows stay as they came. Rows without
  // a mark are passed on as the same objects.
  const rows = useMemo(
    () =>
      (orders.data?.rows ?? []).map(row => {
        const orderState = changed[row.id];
        return orderState ? { ...row, orderState } : row;
      }),
    [orders.data, changed],
  );
  // Needed as long as all kinds were loaded to be counted: the chosen tab is then applied here.
  // The counts on the tabs are taken from `rows`, before this step.
  const shown = rows.filter(row => filters.type === 'all' || row.orderType === filters.type);
  const panel = useSidePanel({ rows: shown, filters, loaded: orders });
  // The open order is looked up again in all rows, so a state just marked reaches the panel too.
  // If it is no longer among them, the row as it was opened goes on being shown.
  const open = panel.open && (rows.find(({ id }) => id === panel.open?.id) ?? panel.open);
  const mark = (id: string, state: string) => setChanged(before => ({ ...before, [id]: state }));

  const discontinuing = useAction(
    async (order: OrderRow) => {
      // The question is part of the action, and a "no" ends it before anything is sent or marked.
      const isSure = await prompt.confirm({
        title: `Stop ${order.orderDetails} for ${patientName(order.patient)}?`,
        message: `Nobody gives or dispenses it any more. To go on later, it has to be prescribed again.${
          isHandedOut(order) ? ' Some of it has been handed out already: tell the ward or the patient.' : ''
        }`,
        confirmLabel: 'Stop order',
        cancelLabel: 'Keep order',
        danger: true,
      });
      if (!isSure) return;
      // The mark is set only after the service has answered; if it throws, the row keeps its state
      // and the error is shown above the list. A queued answer counts as stopped here too, but
      // with a notice. Any other answer clears the notice of an earlier action.
      const answer = await medicationOrdersService.discontinue(order.id);
      mark(order.id, 'discontinued');
      setNotice(isRecord(answer) && answer._isLocal ? QUEUED : '');
    },
    { done: false, failed: 'Failed to discontinue order.' },
  );
  // Takes the order first and the answer later, so the mark goes to the order the dialog was
  // opened for, whatever is open beside the list by then.
  const onReferred = (order: OrderRow) => (answer: ReferredOrder, pharmacy: string) => {
    mark(order.id, 'referred_out');
    setNotice(referralNotice(answer, pharmacy));
  };

  // Before the first answer these stand for "nothing cut and nothing missing", so neither warning
  // appears while the list is loading.
  const { found = 0, came = 0, missing = [] } = orders.data ?? {};
  return (
    <>
      <PageHeader title="Orders">
        <NewOrderButton onNavigate={onNavigate} />
      </PageHeader>
      {notice && (
        <Alert color="warning" mb="md" withCloseButton role="status" onClose={() => setNotice('')}>
          {notice}
        </Alert>
      )}
      <ActionError of={discontinuing} />
      <WithSidePanel
        panel={
          open && (
            <OrdersErrorBoundary key={open.id} onClose={panel.close}>
              <OrderPanel
                order={open}
                busy={discontinuing.busy}
                onDiscontinue={() => discontinuing.run(open)}
                onRefer={() => setReferred(open)}
                onOpenPatient={() => onNavigate('patientDetails', { ...open.patient, _id: open.patientId })}
                onClose={panel.close}
              />
            </OrdersErrorBoundary>
          )
        }
      >
        <PageCard flush>
          <Toolbar>
            <SearchBox
              value={typed}
              onChange={text => {
                // Two states on purpose: the box must follow the typing at once, the request must
                // not.
                setTyped(text);
                search(text);
              }}
              placeholder="Patient or order"
              width={230}
            />
            <ViewTabs
              label="Kind of order"
              value={filters.type}
              onChange={type => set({ type })}
              options={ORDER_TYPE_TABS.map(({ value, label }) => ({
                value,
                label,
                // Of a list that is cut or lacks a part, or of none, nobody knows how many of each kind there are.
                count:
                  isCut || missing.length > 0 || !orders.data
                    ? null
                    : rows.filter(row => value === 'all' || row.orderType === value).length,
              }))}
            />
            {/* Where one line is too narrow, none of them stands alone in the next. */}
            <Group gap="sm">
              <Select
                aria-label="State"
                w={140}
                data={GROUPS}
                allowDeselect={false}
                value={filters.group}
                onChange={group => set({ group: (group ?? 'all') as OrderFilters['group'] })}
              />
              <Select
                aria-label="Priority"
                w={150}
                data={PRIORITIES}
                allowDeselect={false}
                value={filters.priority}
                onChange={priority => set({ priority: priority ?? 'all' })}
              />
              <PeriodPicker value={filters.period} onChange={next => set({ period: next })} label="Ordered" />
            </Group>
          </Toolbar>
          {missing.length > 0 && (
            <Alert color="warning" role="alert" m="md" mb={0}>
              Could not be loaded: {missing.join('; ')}.{' '}
              <Button variant="default" size="compact-sm" loading={orders.refreshing} onClick={orders.reload}>
                Try again
              </Button>
            </Alert>
          )}
          {found > came && (
            <Text role="status" size="xs" px="md" py={6} bg="yellow.0" c="yellow.8">
              The newest {came} of {found.toLocaleString('en')} are shown. Search, or choose a time, a kind or
              a state to find others.
            </Text>
          )}
          <Loaded from={orders} failed="The orders could not be loaded." isEmpty={() => false}>
            {() => (
              <DataTable
                label="Orders"
                name="doctor orders"
                people
                rows={shown}
                columns={open ? NARROW : COLUMNS}
                pageSize={20}
                openKey={open?.id}
                onOpen={panel.show}
                filtered={JSON.stringify(filters) !== JSON.stringify(FIRST)}
                onClearFilters={() => {
                  // The box has its own state, so it has to be emptied together with the filters;
                  // otherwise it would show a text that is no longer searched for.
                  setTyped('');
                  setFilters(FIRST);
                }}
                actions={row => [
                  ...(canReferOut(row) ? [{ label: 'Refer Out', onClick: () => setReferred(row) }] : []),
                  ...(canReroute(row) ? [{ label: 'Re-route', onClick: () => setReferred(row) }] : []),
                ]}
              />
            )}
          </Loaded>
        </PageCard>
      </WithSidePanel>
      {referred && (
        <ReferOutDialog
          order={referred}
          onReferred={onReferred(referred)}
          onClose={() => setReferred(undefined)}
        />
      )}
    </>
  );
}
