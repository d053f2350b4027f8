/*
 * Lists the units that match a transfusion request and offers the next step for each: crossmatch a
 * free unit, issue a reserved one, or just show the state. Crossmatching opens a dialog fed from
 * the same list, and issuing asks for confirmation first. After either step the list and the
 * caller's own data are both reloaded, because a unit's state and the request can change together.
 * Once the request is final the rows offer no more steps.
 */
import { Button, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { formatDateTime, hospitalDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnclear } from '#ui/data/useUnclear';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Row, Rows } from '#ui/page/Rows';
import { type BloodUnit, bloodBankService, type TransfusionRequest } from '../services/bloodBankService';
import { fromBloodComponentCode } from '../vocabulary';
import { componentAsked, isCrossmatchOld, isFinal, patientInWords, stateFor, unitName } from './bloodRules';
import { BLOOD_UNIT_STATUSES } from './bloodWords';
import { CrossmatchModal } from './CrossmatchModal';
import { BloodGroup, Expiry } from './stockColumns';

interface MatchingUnitsProps {
  request: TransfusionRequest;
  /**
   * The caller's view of the request, which is refreshed along with the units.
   */
  reload: { reload: () => Promise<void> };
}

/**
 * Goes by the state worked out for today rather than by the stored status alone.
 */
const isKept = (unit: BloodUnit) => stateFor(unit, hospitalDay()) === 'reserved';

/** What the server offers for a request, and what it keeps for it. Nothing is decided from this list. */
export function MatchingUnits({ request, reload }: MatchingUnitsProps) {
  // The unit whose crossmatch dialog is open; undefined means that the dialog is closed.
  const [tested, setTested] = useState<BloodUnit>();
  const prompt = usePrompt();
  const unclear = useUnclear();
  const id = idOf(request);
  // The request's id is the choice here, which ties the loaded units to the request they were read
  // for.
  const units = useLoaded({
    choice: [id],
    load: signal => bloodBankService.getMatchingUnits(id, signal),
    changes: ['bloodUnits', 'transfusionRequests'],
  });
  const issue = useAction(
    async (unit: BloodUnit) => {
      // An old crossmatch does not block issuing. It adds a warning with the time of the test and
      // marks the confirmation as dangerous, and the decision stays with the user.
      const isOld = isCrossmatchOld(unit);
      const isSure = await prompt.confirm({
        title: 'Issue Blood Unit',
        message: [
          `Issue unit ${unitName(unit)} for this request? It goes to the ward for ${patientInWords(request)}.`,
          isOld &&
            `It was crossmatched on ${formatDateTime(unit.crossmatchedAt)}, more than 3 days ago: the patient may have antibodies against it by now. Take a new sample and crossmatch it again.`,
        ]
          .filter(Boolean)
          .join(' '),
        confirmLabel: 'Issue Unit',
        danger: isOld,
      });
      // Declining sends nothing and returns an empty text, so no unit is reported as issued.
      if (!isSure) return '';
      await bloodBankService.issueUnit(id, idOf(unit));
      return 'Blood unit issued.';
    },
    {
      done: text => text,
      failed: 'Failed to issue unit.',
      reload: [units, reload],
      onFailed: unclear.onFailed,
      onDone: unclear.onDone,
    },
  );
  const isOver = isFinal(request);
  // Only available units can be picked in the dialog. A reserved unit that is tested again is put
  // in front of them when the dialog opens, since it would otherwise be missing from its own list
  // of candidates. Until the units are loaded the list is empty.
  const free = (units.data ?? []).filter(unit => stateFor(unit, hospitalDay()) === 'available');
  return (
    <>
      <ActionError of={issue} />
      {unclear.hint}
      <Loaded
        from={units}
        failed="Failed to load matching units for this request."
        empty={
          <Text size="sm" c="dimmed">
            {isOver
              ? 'No units were crossmatched against this request.'
              : 'No compatible units currently in stock.'}
          </Text>
        }
      >
        {rows => (
          <Rows label="Matching units" rows={rows} pageSize={8}>
            {unit => (
              <Row
                key={idOf(unit)}
                icon={<BloodGroup of={unit.bloodGroup} />}
                title={unitName(unit)}
                detail={
                  <>
                    {unit.component !== componentAsked(request) &&
                      `${String(fromBloodComponentCode(unit.component) ?? '—')} · `}
                    expires <Expiry unit={unit} />
                    {isKept(unit) && unit.crossmatchedAt && (
                      <Text span display="block" size="xs" c={isCrossmatchOld(unit) ? 'red.8' : undefined}>
                        crossmatched {formatDateTime(unit.crossmatchedAt)}
                      </Text>
                    )}
                  </>
                }
              >
                <MatchStep unit={unit} isOver={isOver} issue={issue} onCrossmatch={() => setTested(unit)} />
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
      {tested && (
        <CrossmatchModal
          request={request}
          candidates={isKept(tested) ? [tested, ...free] : free}
          unit={tested}
          reload={[units, reload]}
          onClose={() => setTested(undefined)}
        />
      )}
    </>
  );
}

interface MatchStepProps {
  unit: BloodUnit;
  isOver: boolean;
  /**
   * The running entry holds the argument of the call under way. Its unit is compared by identity,
   * so one row shows the spinner while busy disables the issue buttons in all rows.
   */
  issue: { run: (unit: BloodUnit) => Promise<boolean>; busy: boolean; running?: readonly [BloodUnit] };
  onCrossmatch: () => void;
}

/**
 * Turns a unit's state into one step. With the request still open, a reserved unit can be issued
 * and an available one crossmatched; everything else gets a badge.
 */
function MatchStep({ unit, isOver, issue, onCrossmatch }: MatchStepProps) {
  const state = stateFor(unit, hospitalDay());
  const crossmatch = (
    <Button size="xs" variant="default" onClick={onCrossmatch}>
      Perform Crossmatch
    </Button>
  );
  // A reserved unit keeps its issue button even when its crossmatch is old, and the button for
  // testing it again then appears above it.
  if (!isOver && state === 'reserved') {
    return (
      <Stack gap={6}>
        {isCrossmatchOld(unit) && crossmatch}
        <Button
          size="xs"
          loading={issue.running?.[0] === unit}
          disabled={issue.busy}
          onClick={() => void issue.run(unit)}
        >
          Issue Unit
        </Button>
      </Stack>
    );
  }
  if (!isOver && state === 'available') return crossmatch;
  // Reached by units in any other state, and by every unit once the request is over, so a reserved
  // unit of a finished request shows its state and cannot be issued from here.
  return <BLOOD_UNIT_STATUSES.Badge of={state} />;
}
