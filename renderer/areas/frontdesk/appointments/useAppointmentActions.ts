/*
 * Carries out what the desk does with an appointment: run takes the operations that OPERATIONS
 * describes, remove deletes, reschedule moves to another time. run and remove go through once,
 * which turns away a second call with the same key while the first is under way and turns a thrown
 * error into false; reschedule goes past it and throws to its caller. While a change is under way
 * CHANGE_SOURCE is set as its origin, and a finally block clears it on every way out. After a
 * success the list on screen is changed first and then loaded anew without waiting for it.
 */
import { useCallback, useRef, useState } from 'react';
import { localCache } from '#core/cache/localCache';
import { clearDataChangeSource, setDataChangeSource } from '#core/events/dataChanged';
import { statusOf } from '#core/http/ApiError';
import { isChangedMeanwhile } from '#core/http/decisions';
import { idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { dismissRefusedWrites, getRefusedWrites } from '#core/offline/refusedWrites';
import { tellDone } from '#ui/data/tellDone';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { type Appointment, appointmentsService, whileAsShown } from '../services/appointmentsService';
import { isRefusedBooking } from '../shared/appointmentRules';
import { APPOINTMENT_STATUSES } from '../vocabulary';
import { OPERATIONS, type Operation } from './appointmentActions';
import { resolvePatientName } from './appointmentNames';
import type { ShownAppointments } from './useAppointmentList';

/** By this name the page knows its own changes, which it reloads for at once. */
export const CHANGE_SOURCE = 'appointments page';

const TRY_AGAIN = 'Please try again.';

interface ActionContext {
  list: Pick<ShownAppointments, 'applyOptimisticPatch' | 'remove'>;
  reload: () => Promise<unknown>;
}

/** No server knows of it; with the copy goes the notice about it. */
function forgetRefused(id: string): void {
  localCache.deleteItem('appointments', id);
  const own = getRefusedWrites().filter(write => write.itemId === id);
  void dismissRefusedWrites(own.map(write => write.id));
}

/**
 * With oneAtATime the key is the kind alone, so one running operation holds back its kind for all
 * appointments; otherwise the id is added and two appointments can be worked on side by side. run
 * and isRunning must build the key alike, or a running operation would not be shown as such.
 */
const keyOf = (operation: Operation, appointment: Appointment) => {
  const { kind, oneAtATime } = OPERATIONS[operation];
  return oneAtATime ? kind : `${kind} ${idOf(appointment)}`;
};

/** What the desk does with appointments: each change shows at once, and a failure changes nothing. */
export function useAppointmentActions({ list, reload }: ActionContext) {
  const [running, setRunning] = useState<ReadonlySet<string>>(new Set());
  const [error, setError] = useState('');
  // The ref changes at once, while state is seen only at the next render: two quick clicks would
  // both get past a check on running.
  const underWay = useRef(new Set<string>());
  const prompt = usePrompt();

  // False means either that the same key was under way or that act threw. The error itself ends
  // here, so act must have shown it before throwing.
  const once = async (key: string, act: () => Promise<void>): Promise<boolean> => {
    if (underWay.current.has(key)) return false;
    underWay.current.add(key);
    // A copy, because React would take the same Set, changed in place, for no change and not
    // render.
    setRunning(new Set(underWay.current));
    setDataChangeSource(CHANGE_SOURCE);
    try {
      await act();
      return true;
    } catch {
      return false;
    } finally {
      clearDataChangeSource();
      underWay.current.delete(key);
      setRunning(new Set(underWay.current));
    }
  };

  /** "waits" where this device alone knows of it yet, which it has said then. */
  const run = async (operation: Operation, appointment: Appointment): Promise<'done' | 'waits' | false> => {
    const rule = OPERATIONS[operation];
    // Asked before a key is taken: an open question marks nothing as running, and a no ends here
    // without a trace.
    if (rule.asks && !(await prompt.confirm(rule.asks(appointment)))) return false;
    const name = resolvePatientName(appointment);
    // Set from inside the callback, since once tells only whether it threw.
    let outcome: 'done' | 'waits' | false = 'done';
    const isThrough = await once(keyOf(operation, appointment), async () => {
      if (rule.isMeant && !(await rule.isMeant(appointment))) {
        outcome = false;
        // What others changed while the question stood open was taken for this screen's own.
        void reload();
        // Ends without a throw, so once answers true and the outcome alone makes run answer false;
        // no error is shown.
        return;
      }
      try {
        const { value: answer, waits } = await watchQueuedWrites(() =>
          rule.call(idOf(appointment), appointment),
        );
        const shown = rule.shows(answer);
        // The row changes now; the reload further down brings the server's own version later.
        list.applyOptimisticPatch(idOf(appointment), shown);
        setError('');
        if (waits) outcome = 'waits';
        if (waits) tellDone(`${name}: ${APPOINTMENT_STATUSES.label(shown.status) || 'Saved'}`, true);
        else tellDone(rule.says?.(appointment), false);
      } catch (failure) {
        setError(`${name}. ${rule.failed}: ${apiErrorMessage(failure, TRY_AGAIN)}`);
        // Most often a colleague was quicker: the lists must show what the appointment is by now.
        void reload();
        // Thrown again only so that once answers false; the message was set above because once
        // drops the error.
        throw failure;
      }
      void reload();
    });
    // A failure or a turned away second call gives false; otherwise the outcome counts, so a
    // queued write gives "waits".
    return isThrough && outcome;
  };

  // Sets no error and catches none: on a failure the lines after the throw are skipped, so nothing
  // is patched or reloaded here, and whoever calls it must tell the desk and undo what they showed
  // early.
  const reschedule = async (appointment: Appointment, change: RescheduleRequest): Promise<void> => {
    setDataChangeSource(CHANGE_SOURCE);
    try {
      const times = timesAfter(appointment, change);
      await appointmentsService.reschedule(idOf(appointment), change, times, whileAsShown(appointment));
      list.applyOptimisticPatch(idOf(appointment), times);
    } finally {
      clearDataChangeSource();
    }
    void reload();
  };

  const remove = (appointment: Appointment): Promise<boolean> => {
    const id = idOf(appointment);
    return once(`delete ${id}`, async () => {
      try {
        // Three ways to delete: a refused booking is only forgotten on this device without a
        // request, a provisional one has its own call, and the rest go with the state in which
        // they were shown.
        if (isRefusedBooking(appointment)) forgetRefused(id);
        else if (appointment.isProvisional) await appointmentsService.deleteProvisional(id);
        else await appointmentsService.delete(id, whileAsShown(appointment));
      } catch (failure) {
        // Somebody else has deleted it already; anything else leaves it where it is.
        if (statusOf(failure) !== 404) {
          setError(
            `Could not delete appointment. ${isChangedMeanwhile(failure) ? failure.message : TRY_AGAIN}`,
          );
          void reload();
          throw failure;
        }
        // A 404 counts as success: the cached copy goes, the row is taken away below and remove
        // answers true.
        localCache.deleteItem('appointments', id);
      }
      list.remove(id);
      void reload();
    });
  };

  return {
    run,
    reschedule,
    remove,
    isRunning: (operation: Operation, appointment: Appointment) => running.has(keyOf(operation, appointment)),
    error,
    setError,
    clearError: useCallback(() => setError(''), []),
  };
}

export type AppointmentOperations = ReturnType<typeof useAppointmentActions>;

export interface RescheduleRequest {
  /** The new start, in UTC. */
  scheduledDate: string;
  reason: string;
  /**
   * Left out, the appointment keeps its own length, or gets 30 minutes if it has none.
   */
  durationMinutes?: number;
  bookingType?: 'timed' | 'queue';
}

/**
 * Works out the fields of the row after a move, for the patch as well as for the request. With a
 * start of 09:00 UTC, no length in the change and 45 minutes on the appointment, endTime is 09:45
 * UTC. A start that cannot be parsed makes toISOString throw.
 */
export function timesAfter(appointment: Appointment, change: RescheduleRequest): Partial<Appointment> {
  // The reason belongs to the request and must not land on the row.
  const { reason, ...times } = change;
  const minutes = change.durationMinutes ?? appointment.durationMinutes ?? 30;
  const end = new Date(Date.parse(change.scheduledDate) + minutes * 60_000);
  return { ...times, endTime: end.toISOString() };
}
