/*
 * Lists the summaries issued for one patient and lets staff withdraw one after giving a reason.
 * The list is loaded by patient; pressing Withdraw opens a form in that row, and its reason goes
 * back to the list, which calls the service and reloads. One busy flag locks the buttons during a
 * request. Where the server turns out not to support withdrawing, the buttons disappear and the
 * help text says so.
 */
import { Alert, Anchor, Button, TextInput } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { type IssuedSummary, patientSummaryService } from '../services/patientSummaryService';
import { presetLabel } from './summaryRules';
import './patient-summary.css';

const UNAVAILABLE = 'Withdrawing a summary is not available on this server yet.';
const HELP =
  'Withdraw a summary that is wrong or out of date. Anyone checking it will see that it was withdrawn and why.';

/**
 * Gives an empty string for a missing or unreadable date, which factsOf then drops from its line.
 */
const dayOf = (value: string | null | undefined): string =>
  parseMoment(value)?.toLocaleDateString(undefined, { day: 'numeric', month: 'short', year: 'numeric' }) ??
  '';

interface IssuedSummariesListProps {
  patientId: string;
  onClose: () => void;
}

/** The summaries that were issued for a patient; a wrong one can be withdrawn. */
export function IssuedSummariesList({ patientId, onClose }: IssuedSummariesListProps) {
  const issued = useLoaded({
    choice: [patientId],
    load: signal => patientSummaryService.history(patientId, signal),
  });
  // Set when a withdrawal is answered with 404 or 405, and not unset while the list stays mounted.
  const [refused, setRefused] = useState(false);
  // The id of the row whose form is open, so at most one is; empty means none.
  const [openId, setOpenId] = useState('');
  const [busy, setBusy] = useState(false);
  const isShown = useRef(true);
  useEffect(() => {
    // Set again here and not only at creation, because React's strict mode runs the cleanup and
    // then the effect once more on the same ref.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const list = issued.data;
  // A server that cannot withdraw does not say either which ones are signed.
  const isOld = Boolean(list?.length) && list?.every(each => each.signed === undefined);
  // An empty list says nothing about the server, so it does not count as old.
  const canWithdraw = !refused && !isOld;

  const withdraw = async (summary: IssuedSummary, reason: string) => {
    // The form's Enter key calls this without passing the disabled button, so both conditions are
    // checked here as well. A reason of two letters is ignored silently.
    if (busy || reason.length < 3) return;
    setBusy(true);
    try {
      await patientSummaryService.withdraw(patientId, summary.id, reason);
      Toast.success(`Summary ${summary.documentNumber ?? ''} withdrawn.`);
      setOpenId('');
      // Brings the row back with its withdrawal date and reason. It is not waited for, so the
      // buttons are free before the new list arrives.
      void issued.reload();
    } catch (error) {
      // Once the list has left the screen, a failure is no longer reported; the finally block
      // still runs.
      if (!isShown.current) return;
      // These two are read as a server without this function. An error without a status counts as
      // 0 and takes the ordinary message.
      if ([404, 405].includes(statusOf(error) ?? 0)) {
        setRefused(true);
        // The open form does not depend on canWithdraw, so it has to be closed here. After other
        // errors it stays open and keeps the typed reason for another try.
        setOpenId('');
        Toast.info(UNAVAILABLE);
      } else Toast.error(apiErrorMessage(error, 'The summary could not be withdrawn.'));
    } finally {
      setBusy(false);
    }
  };

  return (
    <section className="ps-issued" aria-label="Issued summaries">
      <header>
        <h3>Issued summaries</h3>
        <Button size="xs" variant="default" onClick={onClose} disabled={busy}>
          Close
        </Button>
      </header>
      <p className="ps-quiet">{canWithdraw ? HELP : UNAVAILABLE}</p>
      {issued.error !== null && !issued.loading && (
        <Alert role="alert" color="red">
          {apiErrorMessage(issued.error, 'Issued summaries could not be loaded.')}{' '}
          <Anchor component="button" type="button" size="sm" onClick={issued.reload}>
            Try again
          </Anchor>
        </Alert>
      )}
      {!list && issued.loading && <p role="status">Loading…</p>}
      {list?.length === 0 && <p>No summaries have been issued for this patient here.</p>}
      <ul>
        {list?.map(summary => (
          <li key={summary.id} data-withdrawn={Boolean(summary.revokedAt) || undefined}>
            <div>
              <b>{summary.documentNumber}</b> {summary.revokedAt && <Tag color="neutral">Withdrawn</Tag>}
              <small>{factsOf(summary)}</small>
              {summary.revokedAt && (
                <small>
                  Withdrawn {dayOf(summary.revokedAt)}
                  {summary.revokedReason && `: ${summary.revokedReason}`}
                </small>
              )}
            </div>
            {canWithdraw && !summary.revokedAt && openId !== summary.id && (
              <Button size="xs" variant="default" disabled={busy} onClick={() => setOpenId(summary.id)}>
                Withdraw
              </Button>
            )}
            {openId === summary.id && (
              <WithdrawForm
                busy={busy}
                onCancel={() => setOpenId('')}
                onConfirm={reason => withdraw(summary, reason)}
              />
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Joins what is known and leaves out what is empty, so an unsigned summary without an author shows
 * no stray dots. A format other than FHIR, in either case, is called PDF, also when none is given.
 */
const factsOf = ({ format, preset, createdAt, createdByName, signed }: IssuedSummary): string =>
  [
    format?.toUpperCase() === 'FHIR' ? 'FHIR file' : 'PDF',
    presetLabel(preset),
    dayOf(createdAt),
    createdByName,
    signed && 'Signed',
  ]
    .filter(Boolean)
    .join(' · ');

interface WithdrawFormProps {
  busy: boolean;
  onConfirm: (reason: string) => void;
  onCancel: () => void;
}

/**
 * Mounted only while its row is open, so each opening starts with an empty reason.
 */
function WithdrawForm({ busy, onConfirm, onCancel }: WithdrawFormProps) {
  const [reason, setReason] = useState('');
  // Length is counted without outer spaces, and this trimmed text is what onConfirm receives.
  const given = reason.trim();
  return (
    <div className="ps-withdraw">
      <TextInput
        autoFocus
        aria-label="Reason"
        maxLength={300}
        placeholder="Reason, for example allergy list was wrong"
        value={reason}
        onChange={event => setReason(event.currentTarget.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter') return;
          // Keeps Enter from also submitting a form that might surround the field.
          event.preventDefault();
          onConfirm(given);
        }}
      />
      <Button size="xs" color="red" disabled={given.length < 3 || busy} onClick={() => onConfirm(given)}>
        {busy ? 'Withdrawing…' : 'Confirm'}
      </Button>
      <Anchor component="button" type="button" size="sm" disabled={busy} onClick={onCancel}>
        Cancel
      </Anchor>
    </div>
  );
}
