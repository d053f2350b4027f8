/*
 * Lists the wishes of facilities for another level, with one of them open for a decision at a
 * time. The open form asks the service what the change would do to the facility now, and keeps
 * asking while it is open. Deciding takes two steps: choosing approve or reject, then confirming
 * it. A finished decision clears the unsaved mark and reports back through onDone.
 */
import { Button, Textarea } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { LevelRequest } from '#core/access/policyRecords';
import { levelAuthorityService, toStartOfDayIso } from '#core/access/policyServices';
import { formatDay } from '#core/kit/dates';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { CellLines } from '#ui/table/CellLines';
import type { Column } from '#ui/table/tableRules';
import { LevelChangeDiff } from '../shared/LevelChangeDiff';
import { RequestList, type RequestsProps, requestColumns } from '../shared/RequestList';
import { EffectiveDatePicker } from './EffectiveDatePicker';
import { levelName } from './levelRules';
import { whenEntered } from './whenEntered';

/**
 * A request carries three levels: the one it started from, the one it asks for, and the one the
 * facility has now. These helpers rename each set of fields to what levelName expects.
 */
const fromName = ({ fromScheme, fromLevel, fromLabel }: LevelRequest) =>
  levelName({ levelScheme: fromScheme, serviceLevel: fromLevel, levelLabel: fromLabel });
const toName = ({ toScheme, toLevel, toLabel }: LevelRequest) =>
  levelName({ levelScheme: toScheme, serviceLevel: toLevel, levelLabel: toLabel });
/**
 * Shown just in the warning, where hasMoved has already established that the current level is
 * told.
 */
const currentName = ({ currentScheme, currentLevel, currentLabel }: LevelRequest) =>
  levelName({ levelScheme: currentScheme, serviceLevel: currentLevel, levelLabel: currentLabel });

/**
 * Without tellsCurrent the current fields say nothing, and a comparison would report a move that
 * nobody has seen. Scheme and level are both compared: from level 2 of one scheme to level 2 of
 * another counts as moved.
 */
const hasMoved = ({ tellsCurrent, currentScheme, currentLevel, fromScheme, fromLevel }: LevelRequest) =>
  tellsCurrent && (currentScheme !== fromScheme || currentLevel !== fromLevel);

/** Facilities that ask for another level. */
export function LevelRequestsPanel({ status, setError, setNotice }: RequestsProps) {
  const [openId, setOpenId] = useState<string>();
  // The button's label and its toggle both read openId, so the columns must be rebuilt when it
  // changes. With an empty dependency list the button would go on saying "Review…" and could not
  // close its row.
  const columns = useMemo<Column<LevelRequest>[]>(
    () => [
      { id: 'facility', title: 'Facility', value: row => row.facilityName },
      {
        id: 'change',
        title: 'Change',
        value: toName,
        // The warning is for pending rows. Once a request is decided, a level that differs from
        // its starting one is no reason to look again.
        cell: row => (
          <CellLines>
            <span>
              {fromName(row)} → <b>{toName(row)}</b>
            </span>
            {row.status === 'pending' && hasMoved(row) && (
              <small data-tone="warning">Level has since changed — now {currentName(row)}</small>
            )}
          </CellLines>
        ),
      },
      ...requestColumns(id => (
        <Button
          size="compact-sm"
          variant="default"
          onClick={async () => {
            // Opening another request or closing this one drops the form that is open, so unsaved
            // entries are asked about first.
            if (await mayLeave()) setOpenId(openId === id ? undefined : id);
          }}
        >
          {openId === id ? 'Close' : 'Review…'}
        </Button>
      )),
    ],
    [openId],
  );
  return (
    <RequestList
      title="Level change requests"
      empty="No level change requests."
      columns={columns}
      load={levelAuthorityService.listLevelRequests}
      openId={openId}
      onClose={id => setOpenId(now => (now === id ? undefined : now))}
      form={(request, onDone) => (
        <LevelReview
          key={request._id}
          request={request}
          onDone={onDone}
          setError={setError}
          setNotice={setNotice}
        />
      )}
      status={status}
      setError={setError}
    />
  );
}

interface LevelReviewProps extends Pick<RequestsProps, 'setError' | 'setNotice'> {
  request: LevelRequest;
  /**
   * Called after a successful decision of either kind.
   */
  onDone: () => void;
}

/** What the wish would do to the facility as it is now, and the decision. */
function LevelReview({ request, onDone, setError, setNotice }: LevelReviewProps) {
  const { _id, facilityId, facilityName, toScheme, toLevel } = request;
  // Undefined is the first step with both choices on offer. Choosing sends nothing; it swaps the
  // buttons for a confirmation and a way back.
  const [decision, setDecision] = useState<'approve' | 'reject'>();
  const [note, setNote] = useState('');
  // Survives "Back" and a change to reject, although the field shows for an approval alone.
  const [day, setDay] = useState('');
  // A chosen decision by itself does not count as unsaved, just a note or a date.
  const guard = useUnsaved(note !== '' || day !== '');
  const preview = useBannerLoad(setError, {
    choice: [_id],
    // A colleague may give the facility another level while somebody thinks about its wish.
    every: 45_000,
    // Asks about the facility and not about the request, so the answer starts from the level it
    // has at that moment. A request for no level may lack toLevel, which is sent as null.
    load: () =>
      levelAuthorityService.previewLevel(facilityId, {
        levelScheme: toScheme,
        serviceLevel: toLevel ?? null,
      }),
  });
  const target = toName(request);
  // The decision comes in as an argument from the confirming button, and note and day are read
  // from the state.
  const decide = useBannerAction(
    { setError, setNotice },
    async (chosen: 'approve' | 'reject') => {
      const isApproved = chosen === 'approve';
      // If somebody picks a day for an approval, goes back and rejects, the day is still in the
      // state, so it is dropped here unless the decision is an approval.
      const { scheduledFrom } = await levelAuthorityService.decideLevelRequest(
        _id,
        chosen,
        note.trim(),
        isApproved && day ? toStartOfDayIso(day) : undefined,
      );
      // A rejection changes no level, so it has its own message and scheduledFrom is not looked
      // at.
      if (!isApproved) return `Level change request from ${facilityName} rejected.`;
      return scheduledFrom
        ? `Approved: ${facilityName} changes to ${target} on ${formatDay(scheduledFrom)}.`
        : `${facilityName}: level is now ${target}.`;
    },
    {
      onDone: () => {
        // Has to come before onDone, because the note and date are still in the state and the form
        // would count as unsaved while it is being closed.
        guard.saved();
        onDone();
      },
    },
  );
  return (
    <Loaded from={preview} failed="What this would change could not be found out.">
      {found => (
        <div className="la-stack">
          <LevelChangeDiff preview={found} />
          <Textarea
            aria-label="Note to the facility"
            placeholder="Note to the facility (optional; on approval also kept in the level history)"
            autosize
            minRows={2}
            value={note}
            onChange={event => setNote(event.currentTarget.value)}
          />
          {decision === 'approve' && <EffectiveDatePicker value={day} onChange={setDay} />}
          <div className="la-buttons">
            {decision ? (
              <>
                <Button
                  color={decision === 'reject' ? 'red' : undefined}
                  loading={decide.busy}
                  onClick={whenEntered(() => decide.run(decision))}
                >
                  {decision === 'approve' ? `Confirm: change level to ${target}` : 'Confirm rejection'}
                </Button>
                <Button variant="default" disabled={decide.busy} onClick={() => setDecision(undefined)}>
                  Back
                </Button>
              </>
            ) : (
              <>
                <Button variant="light" onClick={() => setDecision('approve')}>
                  Approve…
                </Button>
                <Button variant="default" onClick={() => setDecision('reject')}>
                  Reject…
                </Button>
              </>
            )}
          </div>
        </div>
      )}
    </Loaded>
  );
}
