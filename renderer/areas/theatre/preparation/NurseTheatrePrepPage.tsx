/*
 * Lists the day's operations for the nurses and takes the pre-op checks of those that are theirs.
 * loadDay brings the bookings and the roster together; the page splits them into own and all, and
 * gives each card its booking. The page also keeps the ticks and which checklist is open, while
 * the cards and the checklist report changes back, so ticks outlive a closed checklist. Confirming
 * sends them to the server, after which the page drops them and loads the day again. News of the
 * theatre board and a timer load it, too.
 */
import { Button, Checkbox, Group, Paper, UnstyledButton } from '@mantine/core';
import { type ReactNode, useMemo, useState } from 'react';
import { PatientFast } from '#areas/catering/shared/PatientFast';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { rosterService } from '#areas/staff/services/rosterService';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { usePermissions } from '#core/access/accessHooks';
import { facilityClock, formatOpsDay, momentAt, wallTimeOf } from '#core/display/facilityTime';
import { ApiError } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { addDays, timeNow } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { BelowHead } from '#ui/people/BelowHead';
import { PatientLine } from '#ui/people/PatientBar';
import type { ScreenProps } from '#ui/shell/screen';
import { PREOP_READINESS_CHECKS } from '../services/checklists';
import { BOOKINGS, operatingTheatresService, THEATRES } from '../services/operatingTheatresService';
import { theatreBoardNews } from '../services/theatreBoardNews';
import type { TheatreBooking } from '../services/theatreBooking';
import { tellingApart } from '../shared/caseRules';
import { EmergencyMark, NotAlone, OperationName } from '../shared/Operation';
import { TheatreCaseRecord } from '../shared/theatreDialogs';
import { useAllergiesOnRecord } from '../shared/useAllergiesOnRecord';
import { useBookingPatient } from '../shared/useBookingPatient';
import { BOOKING_STATES } from '../vocabulary';
import { casesOfDay, heldInPlace, isOwnCase, needsChecks } from './preparationRules';
import './preparation.css';

type Ticks = Readonly<Record<string, boolean>>;

/**
 * Today as both servers' lists take it, with what begins in the night after it: somebody has to prepare that, too. What
 * still runs may be of the evening before.
 */
const boundsOf = (today: string, zone: string | undefined) => ({
  fromDate: momentAt(addDays(today, -1), '12:00', zone),
  toDate: momentAt(addDays(today, 1), '05:59', zone),
});
/** After midnight those of the evening may still wait for their turn. */
const EVENING = 6 * 3_600_000;
/**
 * The bounds reach back to noon of the day before, so what belongs to that day must be taken out
 * again. At 01:00 an operation planned for 20:00 is five hours old and stays, one for 18:00 goes,
 * and one in progress stays whatever its age. A start for which wallTimeOf gives nothing and
 * Date.parse gives NaN counts as past: the empty day sorts before today, and the comparison is
 * false.
 */
const isOfBefore = ({ scheduledStart, status }: TheatreBooking, today: string, zone: string | undefined) =>
  status !== 'in_progress' &&
  (wallTimeOf(scheduledStart, zone)?.day ?? '') < today &&
  !(Date.parse(scheduledStart) > timeNow().getTime() - EVENING);

async function loadDay(today: string, zone: string | undefined, signal: AbortSignal) {
  const bounds = boundsOf(today, zone);
  const [bookings, assigned] = await Promise.all([
    operatingTheatresService.getBookings({ ...bounds, facilityId: getFacilityId() }, signal),
    // Without the roster the booking itself still names its nurses.
    rosterService.getMyTheatreCases(bounds, signal).catch(() => undefined),
  ]);
  // A roster that failed to load and an empty one give the same empty set; knowsRoster keeps them
  // apart, so that the page can say why cases may be missing from the nurse's own.
  return {
    cases: casesOfDay(bookings.filter(each => !isOfBefore(each, today, zone))),
    assigned: new Set((assigned ?? []).map(each => asText(each.bookingId))),
    knowsRoster: assigned !== undefined,
  };
}

/**
 * The ticks belong to the page: closing keeps them, and being done is what drops them.
 */
interface ChecklistProps {
  booking: TheatreBooking;
  ticks: Ticks;
  onTick: (key: string, checked: boolean) => void;
  onClose: () => void;
  onDone: () => void;
}

/** What the server still misses, by name. */
export function refusalText(error: unknown): string {
  // An ApiError whose data holds a list under missing gives the sentence, with entries that have
  // no text left out: consent and fasting become "Pre-op checks still outstanding: consent,
  // fasting". Anything else gives an empty text, which tells the caller to keep the original
  // error.
  const missing = error instanceof ApiError ? error.data?.missing : undefined;
  const names = Array.isArray(missing) ? missing.map(asText).filter(Boolean) : [];
  return names.length > 0 ? `Pre-op checks still outstanding: ${names.join(', ')}` : '';
}

/**
 * Stays mounted as long as the page's checking names this booking, while the section inside shows
 * only as long as needsChecks holds. A case that a colleague confirms meanwhile thus loses its
 * boxes here, but the allergy dialog and a save that is still running are not torn down with them.
 */
function PreOpChecklist({ booking, ticks, onTick, onClose, onDone }: ChecklistProps) {
  // Shown only while a check is open, so it disappears with the last tick without being reset.
  const [problem, setProblem] = useState('');
  const { patient, allergies } = useBookingPatient(booking);
  const { onRecord, dialog } = useAllergiesOnRecord({ patient, allergies });
  // Hints below the boxes about what is on record; they tick nothing, somebody still has to.
  const facts: Readonly<Record<string, ReactNode>> = {
    consent_signed: booking.consentObtained && 'On record: consent obtained',
    allergies_checked: onRecord,
  };
  const { _id, patientId, patientNameSnapshot, scheduledStart } = booking;
  // Kept between renders, so that usePresentVisit is given the same object for the same patient.
  const row = useMemo(() => ({ _id: patientId }), [patientId]);
  // Whoever lies in no bed gets no meals.
  const bed = usePresentVisit(patientId, row)?.bed;
  // Goes by the list of checks and not by the ticks, so a key that was never touched counts as
  // open.
  const open = PREOP_READINESS_CHECKS.filter(({ key }) => !ticks[key]);
  const save = useAction(
    async () => {
      try {
        // Reached with no check open, because the button below sets the problem instead of running
        // the save. That is why ready is fixed to true.
        return await operatingTheatresService.setPreOpReadiness(booking._id, {
          ready: true,
          checks: { ...ticks },
        });
      } catch (error) {
        // The names of the missing checks make up the new message; other errors are thrown on
        // unchanged for useAction to handle.
        const said = refusalText(error);
        throw said ? new Error(said) : error;
      }
    },
    { done: 'Pre-op readiness confirmed.', failed: 'Failed to save pre-op readiness.', onDone },
  );
  return (
    <>
      {dialog}
      {needsChecks(booking) && (
        <section className="tp-checks" aria-label={`Nurse Pre-Op Checklist, ${booking.patientNameSnapshot}`}>
          <h4>Nurse Pre-Op Checklist</h4>
          <PatientLine patient={patient} allergies={allergies} />
          <div>
            <BelowHead patientId={patientId} untilKnown>
              {PREOP_READINESS_CHECKS.map(({ key, label }) => (
                <Checkbox
                  key={key}
                  label={label}
                  description={facts[key]}
                  checked={ticks[key] ?? false}
                  disabled={save.busy}
                  onChange={event => onTick(key, event.currentTarget.checked)}
                />
              ))}
            </BelowHead>
          </div>
          {bed && (
            <PatientFast
              patientId={patientId}
              patientName={patientNameSnapshot}
              operation={{ id: _id, at: scheduledStart }}
            />
          )}
          {problem && open.length > 0 && <p role="alert">{problem}</p>}
          <ActionError of={save} />
          <Group justify="flex-end" gap="xs">
            <Button variant="default" disabled={save.busy} onClick={onClose}>
              Cancel
            </Button>
            <Button
              loading={save.busy}
              onClick={() =>
                open.length > 0
                  ? setProblem('All pre-op checks must be completed before confirming readiness.')
                  : void save.run()
              }
            >
              Confirm Pre-op Ready
            </Button>
          </Group>
        </section>
      )}
    </>
  );
}

interface CaseCardProps {
  booking: TheatreBooking;
  isOwn: boolean;
  ticks: Ticks;
  /**
   * Takes away the bar with the count and its button, as the checklist itself is then below.
   */
  isOpen: boolean;
  onOpen: () => void;
  onCheck: () => void;
  /**
   * The checklist of this case, placed outside the button that opens the record, so that ticking
   * does not open it.
   */
  children?: ReactNode;
}

function CaseCard({ booking, isOwn, ticks, isOpen, onOpen, onCheck, children }: CaseCardProps) {
  // Counted over the list of checks, so the figure cannot exceed its length, whatever other keys
  // are ticked.
  const ticked = PREOP_READINESS_CHECKS.filter(({ key }) => ticks[key]).length;
  const { theatreName, surgeonNameSnapshot, durationMinutes } = booking;
  const zone = useRosterZone();
  // Relies on the order of words in the formatted day: the first is skipped, and the third is put
  // before the second. With fewer than three words the line stays empty.
  const [, day, month] = formatOpsDay(booking.scheduledStart, zone).split(' ');
  return (
    <Paper component="li" withBorder radius="lg" className="tp-case">
      <UnstyledButton onClick={onOpen}>
        <span className="tp-at">
          <b>{facilityClock(booking.scheduledStart, zone)}</b>
          <small>{month && `${month} ${day}`}</small>
        </span>
        <span className="tp-what">
          <b>
            {booking.isEmergency && <EmergencyMark />}
            <OperationName of={booking.procedureNameSnapshot || '--'} />
          </b>
          <span>
            {booking.patientNameSnapshot || 'Unknown Patient'} <small>{tellingApart(booking)}</small>{' '}
            <NotAlone of={booking} />
          </span>
          <small>
            {theatreName || '--'} · {surgeonNameSnapshot || 'No surgeon'} · {durationMinutes ?? '--'} min
          </small>
        </span>
        <BOOKING_STATES.Badge of={booking.status} />
        {isOwn && <Tag color="info">Assigned</Tag>}
      </UnstyledButton>
      {isOwn && needsChecks(booking) && !isOpen && (
        <p className="tp-bar">
          Pre-op: {ticked}/{PREOP_READINESS_CHECKS.length}
          <Button size="xs" variant="outline" onClick={onCheck}>
            {ticked > 0 ? 'Continue Checklist' : 'Start Pre-op Checklist'}
          </Button>
        </p>
      )}
      {!isOwn && needsChecks(booking) && (
        <p className="tp-ready" data-open>
          Pre-op checks not confirmed yet
        </p>
      )}
      {booking.nursePreOpReady && (
        <p className="tp-ready">
          {['Pre-op ready', booking.nursePreOpByName].filter(Boolean).join(' — ')}{' '}
          <SyncPendingBadge item={booking} />
        </p>
      )}
      {children}
    </Paper>
  );
}

const NO_TICKS: Ticks = {};

/** Today's operations for those who bring the patients: whom they prepare, and what is still to be checked. */
export function NurseTheatrePrepPage({ user, onNavigate }: ScreenProps) {
  const userId = idOf(user);
  const mayWrite = usePermissions().has('procedure', 'update');
  const zone = useRosterZone();
  const { day: today } = useFacilityClock(zone);
  const [filter, setFilter] = useState<'my' | 'all'>('my');
  const [record, setRecord] = useState<TheatreBooking>();
  // at is the row's index in the shown list when the checklist was opened; heldInPlace gets it
  // together with the list.
  const [checking, setChecking] = useState<{ id: string; at: number }>();
  // By booking, then by check: a nurse can leave one checklist half done, open another and come
  // back. Until they are confirmed the ticks exist in this page's state alone, hence useUnsaved
  // below.
  const [ticks, setTicks] = useState<Readonly<Record<string, Ticks>>>({});
  // The day is part of the choice, so a page left open past midnight loads the new one once the
  // facility's clock reports it.
  const day = useLoaded({
    choice: [today, zone],
    load: signal => loadDay(today, zone, signal),
    changes: [BOOKINGS, THEATRES, 'theatre-case-staff'],
  });
  useLive(theatreBoardNews, { refresh: () => void day.reload(), every: 60_000 });
  // Empty until the first load; the tabs therefore ask for day.data before giving a count, so that
  // they do not show 0 for a day not yet known.
  const all = day.data?.cases ?? [];
  // What a colleague has confirmed meanwhile asks nobody any more.
  const guard = useUnsaved(
    all.some(each => needsChecks(each) && Object.values(ticks[each._id] ?? NO_TICKS).some(Boolean)),
  );
  // Without the roster the set is empty, and what the booking itself says decides alone.
  const isOwn = (booking: TheatreBooking) => isOwnCase(booking, userId, day.data?.assigned ?? new Set());
  const own = all.filter(isOwn);
  const shown = heldInPlace(filter === 'my' ? own : all, checking);
  // The ticks of this case go and those of others stay, as a half-done checklist elsewhere still
  // needs them. The reload then fetches the booking in its new state.
  const finish = (id: string) => {
    guard.saved();
    setTicks(({ [id]: _, ...others }) => others);
    setChecking(undefined);
    void day.reload();
  };
  return (
    <>
      <PageHeader
        title="Theatre Prep"
        detail="Today's surgical cases — pre-op readiness and theatre assignments"
      >
        <ViewTabs
          label="Cases"
          options={[
            { value: 'my', label: 'My Cases', count: day.data && own.length },
            { value: 'all', label: 'All Cases', count: day.data && all.length },
          ]}
          value={filter}
          onChange={setFilter}
        />
      </PageHeader>
      {day.data && !day.data.knowsRoster && (
        <p className="tp-note" role="status">
          The roster could not be loaded: “My Cases” shows only those whose booking names you.
        </p>
      )}
      <Loaded
        from={day}
        failed="Could not load theatre cases"
        isEmpty={() => shown.length === 0}
        empty={
          filter === 'my' ? (
            <EmptyState
              title="No assigned cases today"
              description={
                'You have no OT assignments for today. Switch to "All Cases" to see the full list.'
              }
            />
          ) : (
            <EmptyState
              title="No theatre cases today"
              description="No surgeries are scheduled for today at this facility."
            />
          )
        }
      >
        {() => (
          <ul className="tp-list" aria-label="Theatre cases">
            {shown.map((booking, at) => {
              const { _id: id } = booking;
              // Asking needsChecks as well turns this false as soon as a colleague's confirmation
              // has been loaded.
              const isOpen = checking?.id === id && needsChecks(booking);
              const known = ticks[id] ?? NO_TICKS;
              return (
                <CaseCard
                  key={id}
                  booking={booking}
                  isOwn={isOwn(booking)}
                  ticks={known}
                  isOpen={isOpen}
                  onOpen={() => setRecord(booking)}
                  onCheck={() => setChecking({ id, at })}
                >
                  {checking?.id === id && (
                    <PreOpChecklist
                      booking={booking}
                      ticks={known}
                      onTick={(key, checked) =>
                        setTicks(before => ({ ...before, [id]: { ...before[id], [key]: checked } }))
                      }
                      onClose={() => setChecking(undefined)}
                      onDone={() => finish(id)}
                    />
                  )}
                </CaseCard>
              );
            })}
          </ul>
        )}
      </Loaded>
      {record && (
        <TheatreCaseRecord
          bookingId={record._id}
          booking={record}
          canManage={mayWrite}
          onNavigate={onNavigate}
          onClose={() => setRecord(undefined)}
          onChanged={() => void day.reload()}
        />
      )}
    </>
  );
}
