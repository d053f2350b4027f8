/*
 * Shows one operation in a large dialog: whose it is in the title, its parts as tabs, and two
 * further dialogs for registering a birth and for the operative report. The booking, its counts
 * and its checklist come from one shared state that is handed down to the tabs, so the count
 * warnings above the tabs and the tabs themselves read the same data. Changes in a tab mostly come
 * back through one callback, which reloads that state and then tells the opener. Changing the tab,
 * closing the dialog and going to the patient each ask first whether unsaved entries may be
 * dropped.
 */
import { Alert, Button, Group } from '@mantine/core';
import { IconAlertTriangle, IconBabyCarriage, IconFileText, IconUser } from '@tabler/icons-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useLatestWeight } from '#areas/patients/services/useLatestWeight';
import { BirthRegistrationDialog } from '#areas/registries/shared/BirthRegistrationDialog';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { formatWeight } from '#core/display/measures';
import { formatDay } from '#core/kit/dates';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientLine } from '#ui/people/PatientBar';
import type { Navigate } from '#ui/shell/views';
import { hasBegun } from '../services/bookingStates';
import type { TheatreBooking } from '../services/theatreBooking';
import { openCounts, whereAndWhen } from '../shared/caseRules';
import { EmergencyMark, OperationName } from '../shared/Operation';
import { OperativeReportDocument } from '../shared/reportDialog';
import { useBookingPatient } from '../shared/useBookingPatient';
import { BOOKING_STATES } from '../vocabulary';
import { bringsBirth, isBirthRegistered } from './birthByOperation';
import { CaseOverview } from './CaseOverview';
import { CaseTeam } from './CaseTeam';
import { CaseTimeline } from './CaseTimeline';
import { ClinicalRecordsTabs } from './ClinicalRecordsTabs';
import { SafetyChecklist } from './SafetyChecklist';
import { useCase } from './useCase';
import { useLiveCase } from './useLiveCase';
import './case.css';

/**
 * Either the id or the booking is enough to open the record. With both given, the id decides which
 * operation is loaded.
 */
interface TheatreCaseRecordProps {
  bookingId?: string;
  /** As the opener has it. */
  booking?: TheatreBooking;
  /** Whether this person may change the operation; otherwise all of it is only read. */
  canManage: boolean;
  /** It was ended in the list from which it is opened. */
  hasJustEnded?: boolean;
  onClose: () => void;
  /** On pages that have patients' records. */
  onNavigate?: Navigate;
  /** After a change of the booking itself. */
  onChanged?: () => void;
}

/**
 * The literal types kept by "as const" are what CaseTab is drawn from, so a new entry here also
 * demands its own renderer in the table of parts below.
 */
const CASE_RECORD_TABS = [
  { value: 'overview', label: 'Overview' },
  { value: 'timeline', label: 'Timeline' },
  { value: 'team', label: 'Team' },
  { value: 'safety', label: 'Safety Checklist' },
  { value: 'records', label: 'Clinical Records' },
] as const;
type CaseTab = (typeof CASE_RECORD_TABS)[number]['value'];

/**
 * Stands in while no booking is known, so that the hooks of the title can be called all the same.
 * It lives outside the component and so stays the same object from one render to the next.
 */
const UNKNOWN = { patientId: '', patientNameSnapshot: '' };

/** Whose operation it is, what is done and on which side: it stands above every part of the record. */
function CaseTitle({ booking }: { booking?: TheatreBooking }) {
  // These hooks run before the early return below, because React needs the same hooks in the same
  // order on each render, with or without a booking.
  const { patient, allergies } = useBookingPatient(booking ?? UNKNOWN);
  // Null and undefined differ here: null is shown as "Weight not measured", while undefined,
  // before there is an answer, keeps the line open with a blank.
  const weight = useLatestWeight(booking?.patientId ?? '').data;
  const zone = useRosterZone();
  if (!booking) return <>Operation</>;
  return (
    <span className="tbd-title">
      <span className="tbd-whose">
        <PatientLine patient={patient} allergies={allergies} />
        {/* Its line is kept: what stands below must not move when it comes. */}
        <small>
          {weight
            ? `Weight ${formatWeight(weight.kg)} (${formatDay(weight.at, 'short')})`
            : weight === null
              ? 'Weight not measured'
              : '\u00a0'}
        </small>
      </span>
      <span className="tbd-operation">
        {booking.isEmergency && <EmergencyMark />}
        <OperationName of={booking.procedureNameSnapshot} /> <BOOKING_STATES.Badge of={booking.status} />{' '}
        <SyncPendingBadge item={booking} />
        <small>{whereAndWhen(booking, zone)}</small>
      </span>
    </span>
  );
}

/** The record of one operation, from its booking to recovery, over the screen that opened it. */
export function TheatreCaseRecord(props: TheatreCaseRecordProps) {
  const { booking: given, canManage, onClose, onNavigate, onChanged = () => {} } = props;
  // An id from the props goes before the one in the handed booking, which serves openers that pass
  // only the booking.
  const id = props.bookingId || given?._id || '';
  const state = useCase(id, given);
  useLiveCase(id);
  // Undefined as long as there is no booking to show; the title, the buttons, the tabs and both
  // further dialogs check for it.
  const { known } = state;
  // Counts that have not come are passed as an empty list, so a failed load can't be told from
  // here. The yellow alert below covers that case by looking at the error itself.
  const missing = openCounts(state.counts.data ?? [], state.zone);
  const [tab, setTab] = useState<CaseTab>('overview');
  const [showsReport, setShowsReport] = useState(false);
  const [registersBirth, setRegistersBirth] = useState(false);
  // Whoever ends a caesarean here is asked for the baby at once, unless it is registered.
  const [ended, setEnded] = useState(props.hasJustEnded ? given : undefined);
  // Runs for the booking that was ended in the list and again when one is found completed below.
  // Without an ended booking it does nothing.
  useEffect(() => {
    // The form opens only if the answer is no. If the birth is already there, nothing is shown,
    // and "Register birth" stays available by hand.
    if (ended) void isBirthRegistered(ended).then(isThere => isThere || setRegistersBirth(true));
  }, [ended]);
  // The status last dealt with, kept to notice a change while the record is open.
  const [seen, setSeen] = useState(known?.status);
  // State is set during rendering here, which React allows for the component's own state: it
  // renders again at once. The comparison ends the loop, because the next pass finds both statuses
  // equal.
  if (known && known.status !== seen) {
    setSeen(known.status);
    // An earlier status must have been seen. From in_progress to completed asks for the baby; from
    // undefined to completed, as when an old operation is first loaded, does not.
    if (seen && known.status === 'completed' && canManage && bringsBirth(known)) setEnded(known);
  }
  /** Ticks and counts that are not saved would go with their tab. */
  const choose = async (next: CaseTab) => {
    // If the person stays, the tab is simply not set, and the part with its entries remains
    // mounted.
    if (await mayLeave()) setTab(next);
  };
  const openRecord = async () => {
    // Asks for itself, because the close call below goes straight to the opener and not through
    // the question in onLeave of the dialog.
    if (!known || !(await mayLeave())) return;
    // The record is closed first, so that it does not stand over the page that is opened next.
    onClose();
    onNavigate?.('patientDetails', { _id: known.patientId, name: known.patientNameSnapshot });
  };
  // For changes that touch the booking or its checklist. The opener is told last and keeps its own
  // list up to date by its own means.
  const changed = () => {
    void state.booking.reload();
    void state.checklist.reload();
    onChanged();
  };
  // Functions and not ready elements: only the chosen part is built, and it is called only where
  // the booking is known, so the parts need no check for a missing one.
  const parts: Record<CaseTab, (booking: TheatreBooking) => ReactNode> = {
    overview: booking => (
      <CaseOverview booking={booking} state={state} canManage={canManage} onChanged={changed} />
    ),
    // Gets the loader of the booking in place of the shared callback, so the opener is not told by
    // way of this part.
    timeline: booking => <CaseTimeline booking={booking} canManage={canManage} reload={state.booking} />,
    team: booking => <CaseTeam booking={booking} canManage={canManage} onChanged={changed} />,
    safety: booking => (
      <SafetyChecklist booking={booking} state={state} canManage={canManage} onChanged={changed} />
    ),
    // Passes the same loader of counts that the warnings above the tabs read, so a reload from
    // within this part also renews them.
    records: booking => <ClinicalRecordsTabs booking={booking} canManage={canManage} counts={state.counts} />,
  };
  // The birth form and the report are siblings of the main dialog, not children of a tab. They
  // therefore stay open when the tab beneath them is changed or built anew.
  return (
    <>
      <Dialog
        size={1260}
        className="tbd-dialog"
        title={<CaseTitle booking={known} />}
        onClose={onClose}
        // Its parts hold forms of their own.
        onLeave={async close => {
          // Without a yes the close function is never called, and the dialog stays as it is.
          if (await mayLeave()) close();
        }}
      >
        <div className="tbd-tabs" data-autofocus tabIndex={-1}>
          <ViewTabs label="Part of the record" value={tab} onChange={choose} options={CASE_RECORD_TABS} />
          <Group gap="xs">
            {known &&
              canManage &&
              ['in_progress', 'completed'].includes(known.status) &&
              bringsBirth(known) && (
                <Button
                  variant="default"
                  leftSection={<IconBabyCarriage size={16} />}
                  onClick={() => setRegistersBirth(true)}
                >
                  Register birth
                </Button>
              )}
            {/* Before the others: they stay where they are when it comes. */}
            {tab === 'records' && known && hasBegun(known.status) && (
              <Button
                variant="default"
                leftSection={<IconFileText size={16} />}
                onClick={() => setShowsReport(true)}
              >
                Operative Report
              </Button>
            )}
            {known?.patientId && onNavigate && (
              <Button variant="default" leftSection={<IconUser size={16} />} onClick={openRecord}>
                Open record
              </Button>
            )}
          </Group>
        </div>
        {known ? (
          <>
            <Oldness from={state.booking} failed="The operation could not be loaded." />
            {missing.length > 0 && tab !== 'safety' && (
              <Alert color="red" role="alert" mb="sm" py="xs" icon={<IconAlertTriangle size={18} />}>
                <b>A count does not fit. {missing.join(' · ')}</b>
              </Alert>
            )}
            {state.counts.error !== null && !state.counts.data && tab !== 'safety' && (
              <Alert color="yellow" role="alert" mb="sm" py="xs">
                Whether all swabs, needles and instruments were counted could not be loaded.
              </Alert>
            )}
            {parts[tab](known)}
          </>
        ) : (
          <Loaded from={state.booking} failed="The operation could not be loaded.">
            {() => null}
          </Loaded>
        )}
      </Dialog>
      {registersBirth && known && (
        <BirthRegistrationDialog
          desk="nurse"
          mother={{ _id: known.patientId, name: known.patientNameSnapshot }}
          operation={{
            theatreBookingId: known._id,
            deliveryIndication: known.indications || known.preOpDiagnosis || undefined,
          }}
          onClose={() => setRegistersBirth(false)}
        />
      )}
      {showsReport && known && (
        <OperativeReportDocument
          bookingId={known._id}
          booking={known}
          canPublish={canManage}
          onPublished={changed}
          onClose={() => setShowsReport(false)}
        />
      )}
    </>
  );
}
