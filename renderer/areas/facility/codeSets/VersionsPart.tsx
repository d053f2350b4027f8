/*
 * Compares a code set with its counterpart version and moves facilities between the two.
 * VersionsPart finds the counterpart once and gives the same pair to both halves. The comparison
 * loads the differences and can carry approved crosswalks over; the migration turns pasted text
 * into facility ids, asks for confirmation and sends them. Direction matters throughout: set is
 * the version being viewed and the target of a move, other is where facilities come from.
 */
import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import { levelAuthorityService } from '#core/access/policyServices';
import { readAllPages } from '#core/kit/allPages';
import { apiErrorMessage } from '#core/kit/errors';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { type CodeSetRecord, type CodeText, codeSetsService } from '../services/codeSetsService';
import { CodeTable } from './CodeTable';
import { logCodeSets } from './codeSetLog';
import { counterpartOf, facilityIdsIn, isOlderVersion } from './codeSetRules';

interface VersionsPartProps {
  set: CodeSetRecord;
  all: readonly CodeSetRecord[];
  mayEdit: boolean;
  /** How far the list reaches. */
  reload: Pick<LoadedState<unknown>, 'reload'>;
}

/** What this version changes of the one in force, and who is moved from one to the other. */
export function VersionsPart({ set, all, mayEdit, reload }: VersionsPartProps) {
  // Without a counterpart there is nothing to compare or to move from, so neither half is mounted.
  const other = counterpartOf(set, all);
  if (!other)
    return <p className="crl-cs-note crl-cs-padded">No active version of {set.key} to compare against.</p>;
  // Both halves are keyed by the counterpart, so notes and typed ids do not survive a change of
  // it. The "move " prefix keeps the two sibling keys apart. Migration needs an active set as well
  // as the right to edit.
  return (
    <>
      <VersionComparison key={other._id} set={set} other={other} mayEdit={mayEdit} reload={reload} />
      {set.status === 'active' && mayEdit && (
        <BatchMigration key={`move ${other._id}`} set={set} other={other} />
      )}
    </>
  );
}

interface PairProps {
  set: CodeSetRecord;
  other: CodeSetRecord;
}

/**
 * Lists added, removed and changed codes of set against other, with counts above. Editors can also
 * carry approved crosswalks over from here.
 */
function VersionComparison({ set, other, mayEdit, reload }: PairProps & Omit<VersionsPartProps, 'all'>) {
  const [note, setNote] = useState('');
  // Either id changing loads the comparison again.
  const diff = useLoaded({
    choice: [set._id, other._id],
    load: signal => codeSetsService.compareVersions(set._id, other._id, signal),
  });
  const carry = useAction(
    async () => {
      // The note serves success and failure alike, so the old one goes before a new attempt
      // starts.
      setNote('');
      await codeSetsService.carryForwardCrosswalks(set._id, other._id);
      setNote('Approved crosswalks carried forward.');
    },
    { reload, done: false, onFailed: error => setNote(apiErrorMessage(error, 'Carry-forward failed.')) },
  );
  return (
    <section className="crl-cs-stack crl-cs-padded" aria-label="Comparison of versions">
      <Loaded
        from={diff}
        failed="Could not load diff."
        skeleton={
          <p role="status">
            Comparing {set.version} against {other.version}…
          </p>
        }
      >
        {({ added, removed, changed, unchanged }) => (
          <>
            <div className="crl-cs-tools" style={{ justifyContent: 'space-between' }}>
              <b>
                {set.version || 'draft'} vs {other.version || 'active'}
              </b>
              <span>
                +{added.length} added · −{removed.length} removed · ~{changed.length} changed · {unchanged}{' '}
                unchanged
              </span>
              {mayEdit && (
                <Button variant="default" size="xs" loading={carry.busy} onClick={() => carry.run()}>
                  Carry forward approved crosswalks
                </Button>
              )}
            </div>
            {note && <p role="status">{note}</p>}
            <Codes title="Added codes" rows={added} />
            <Codes title="Removed codes" rows={removed} />
            {changed.length > 0 && (
              <details className="crl-cs-diff" open={changed.length <= FEW}>
                <summary>Changed codes ({changed.length})</summary>
                <table className="crl-cs-table">
                  <thead>
                    <tr>
                      <th>Code</th>
                      <th>Old description</th>
                      <th>New description</th>
                    </tr>
                  </thead>
                  <tbody>
                    {changed.map(({ code, oldDisplay, newDisplay }) => (
                      <tr key={code}>
                        <th scope="row">{code}</th>
                        <td>{oldDisplay}</td>
                        <td>{newDisplay}</td>
                      </tr>
                    ))}
                  </tbody>
                </table>
              </details>
            )}
          </>
        )}
      </Loaded>
    </section>
  );
}

/** So many are seen at once; more of them are opened first. */
const FEW = 20;

/**
 * Foldable list of codes, left out when empty. It starts open with up to FEW rows: 20 rows are
 * open, 21 are closed.
 */
function Codes({ title, rows }: { title: string; rows: readonly CodeText[] }) {
  if (rows.length === 0) return null;
  return (
    <details className="crl-cs-diff" open={rows.length <= FEW}>
      <summary>
        {title} ({rows.length})
      </summary>
      <CodeTable rows={rows} />
    </details>
  );
}

/**
 * Moves the settings of the pasted facilities from other to set. The ids are read from the text on
 * each render, so the preview, the confirmation and the request rest on the same parsing.
 */
function BatchMigration({ set, other }: PairProps) {
  const [typed, setTyped] = useState('');
  const [result, setResult] = useState('');
  const prompt = usePrompt();
  // Typed ids count as unsaved work; blanks alone do not.
  useUnsaved(typed.trim() !== '');
  const facilities = useLoaded({
    load: async signal => {
      // Reads the facilities in pages of up to 500 and renames rows to items, the shape
      // readAllPages works with. The signal is passed to each page request, so that one abort
      // reaches them all.
      const { rows } = await readAllPages<{ _id: string; name: string }>(
        async (page, limit) => {
          const found = await levelAuthorityService.listFacilities({ page, limit }, signal);
          return { items: found.rows, total: found.total };
        },
        { limit: 500 },
      );
      // Names are looked up by id for each pasted entry, and a Map spares searching the whole list
      // every time.
      return new Map(rows.map(({ _id, name }) => [_id, name]));
    },
  });
  const ids = facilityIdsIn(typed);
  // An id without a known name is still shown and still sent. This is also how ids look while the
  // names are loading or when they failed to load, so the move does not depend on them.
  const nameOf = (id: string) => facilities.data?.get(id) ?? `${id} (not known here)`;
  // True when the viewed version is older than its counterpart. The move stays possible, but with
  // a warning, another title and a confirmation marked as dangerous.
  const isBack = isOlderVersion(set.version, other.version);
  const move = useAction(
    async () => {
      setResult('');
      // The source comes first and the target second, the reverse of the order in compareVersions
      // and carryForwardCrosswalks above.
      const migrated = await codeSetsService.batchMigrateFacilities(other._id, set._id, ids);
      // Falls back to the number of ids only when the answer gives no count; a count of 0 is shown
      // as 0.
      setResult(`Migrated ${migrated ?? ids.length} facility settings.`);
      // Emptied only after success, which also ends the unsaved state. After a failure the ids
      // stay for another try.
      setTyped('');
      logCodeSets('CODE_SET_FACILITIES_MIGRATED', 'CodeSet', set._id);
    },
    { done: false, onFailed: error => setResult(apiErrorMessage(error, 'Migration failed.')) },
  );
  const ask = async () => {
    // The button is not disabled for an empty field; pressing it gives this hint instead, and no
    // dialog opens.
    if (ids.length === 0) return setResult('Enter at least one facility ID.');
    const agreed = await prompt.confirm({
      title: isBack
        ? `Move back to the older version ${set.version}?`
        : `Move to version ${set.version} of ${set.name}?`,
      message: (
        <>
          <p>
            From version {other.version} to version {set.version} of {set.name}:
          </p>
          <ul className="ui-bullets">
            {ids.map(id => (
              <li key={id}>{nameOf(id)}</li>
            ))}
          </ul>
        </>
      ),
      confirmLabel: isBack ? 'Move back' : 'Migrate',
      danger: isBack,
    });
    if (agreed) await move.run();
  };
  return (
    <section className="crl-cs-stack crl-cs-padded" aria-label="Batch migrate facilities">
      <b>Batch migrate facilities</b>
      <p>
        Move facilities from {other.version || 'old'} to {set.version || 'new'}. Paste facility IDs (comma or
        newline separated).
      </p>
      {isBack && (
        <p className="crl-cs-wrong">
          Version {set.version} is the older one. To move facilities forward, open version {other.version}.
        </p>
      )}
      <Textarea
        aria-label="Facility IDs"
        rows={3}
        placeholder="facility-uuid-1, facility-uuid-2"
        value={typed}
        disabled={move.busy}
        onChange={event => setTyped(event.currentTarget.value)}
      />
      {ids.length > 0 && (
        <p>
          {ids.length}: {ids.map(nameOf).join(', ')}
        </p>
      )}
      {Boolean(facilities.error) && (
        <p className="crl-cs-note">The names of the facilities could not be loaded.</p>
      )}
      <div className="crl-cs-tools" style={{ justifyContent: 'flex-start' }}>
        <Button size="xs" disabled={move.busy} onClick={ask}>
          {move.busy ? 'Migrating…' : 'Migrate'}
        </Button>
        {result && <span role="status">{result}</span>}
      </div>
    </section>
  );
}
