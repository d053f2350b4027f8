/*
 * Draws one alert as a list item and offers the steps that may follow from its state. actionsOf
 * turns the state into actions, StatusActions presents them, and SEND holds the request behind
 * each. After a step has been sent, onStepped tells the page which alert moved from which state to
 * which.
 */
import { useMemo } from 'react';
import { Tag } from '#ui/badges/Tag';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { EVENT_LOG_PROGRAMME_COLOURS } from '../audit/events/eventLogRules';
import type { SurveillanceAlert } from '../services/surveillanceAlert';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import { capitals } from '../shared/counts';
import { alertStatus, severityTone } from '../vocabulary';
import { ALERT_STATUS_ACTIONS, type AlertStep, alertTime, STATUS_AFTER } from './alertRules';
import './alerts.css';

const step = statusActionOf<SurveillanceAlert>();
/**
 * The record needs an entry for each AlertStep, so a new step does not compile until it has a
 * request. The functions are called through SEND and not through the client, so they must work
 * without the client as their this.
 */
const SEND: Record<AlertStep, (id: string, about: string) => Promise<unknown>> = {
  Acknowledge: surveillanceApiClient.acknowledgeAlert,
  Investigate: surveillanceApiClient.investigateAlert,
  Resolve: surveillanceApiClient.resolveAlert,
};

type OnStepped = (id: string, from: string, to: string) => void;
/**
 * A state without an entry in ALERT_STATUS_ACTIONS yields an empty list, so an unknown state
 * offers no steps. Only Resolve carries a warning, for the other labels warn is false.
 */
const actionsOf = (status: string, onStepped: OnStepped): StatusAction<SurveillanceAlert>[] =>
  (ALERT_STATUS_ACTIONS[status] ?? []).map(label =>
    step({
      label,
      warn:
        label === 'Resolve' &&
        (() =>
          'It counts as settled for everybody, and nobody can open it again. A new outbreak raises a new alert.'),
      // The order matters: onStepped runs only once the request has succeeded. If it rejects, the
      // error goes on to the caller and the page is told of no move. The state reported as the
      // origin is the one for which the actions were built.
      send: async ({ _id, title, place }) => {
        const answer = await SEND[label](_id, `${label}: ${title}, ${place}`);
        onStepped(_id, status, STATUS_AFTER[label]);
        return answer;
      },
      done: `Alert ${STATUS_AFTER[label] === 'investigating' ? 'under investigation' : STATUS_AFTER[label]}`,
    }),
  );

interface AlertRowProps {
  alert: SurveillanceAlert;
  /** Gets the red edge. */
  critical: boolean;
  programme: string;
  place: string;
  onStepped: OnStepped;
  /**
   * The page hands in its whole alerts object here, of which the row needs just the reload
   * function.
   */
  reload: { reload: () => Promise<void> };
}

/** One alert, with the steps that its state offers. */
export function AlertRow({ alert, critical, programme, place, onStepped, reload }: AlertRowProps) {
  const { title, summary, severity, status } = alert;
  // The actions close over the status, so they are rebuilt when it changes. For this to spare
  // work, onStepped has to stay the same function between renders.
  const actions = useMemo(() => actionsOf(status, onStepped), [status, onStepped]);
  // React would write a false data attribute out as "false", and a selector for its mere presence
  // would still match. Undefined leaves the attribute away. The steps appear only for those who
  // hold the "decide" right, while the rest of the row does not depend on it.
  return (
    <li className="sal-row" data-critical={critical || undefined}>
      <span className="sal-severity" data-tone={severityTone(severity)}>
        {capitals(severity) || '—'}
      </span>
      <span>
        <b>{title || '—'}</b>
        {summary && <small>{summary}</small>}
      </span>
      <span className="sal-place">
        <Tag dot color={EVENT_LOG_PROGRAMME_COLOURS[alert.programCode.toUpperCase()] ?? 'gray'}>
          {programme || '—'}
        </Tag>
        <small>{place || '—'}</small>
      </span>
      <span className="sal-state">
        {alertStatus.has(status) ? <alertStatus.Badge of={status} /> : <Tag>{capitals(status) || '—'}</Tag>}
        {alert.handledBy && <small>by {alert.handledBy}</small>}
        <small>{alertTime(alert)}</small>
        <SyncPendingBadge item={alert} />
      </span>
      <span className="sal-steps">
        {maySurveillance('decide') && (
          <StatusActions of={alert} actions={actions} about={`${title} · ${place}`} reload={reload} />
        )}
      </span>
    </li>
  );
}
