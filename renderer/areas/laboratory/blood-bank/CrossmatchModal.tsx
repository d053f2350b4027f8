/*
 * Records the outcome of a crossmatch between a patient's blood and one unit. The dialog starts
 * with the unit whose button was pressed, and changing the unit or the method works out the result
 * again: the computer method gets one from the groups, any other is cleared for the user to fill
 * in. The group on the patient's record, not the one on the request, decides whether "compatible"
 * may be saved. Warnings appear when the two groups disagree or when the record has none.
 */
import { Alert, Select, Textarea } from '@mantine/core';
import { goesWith } from '#core/clinical/bloodGroups';
import { idOf } from '#core/kit/answers';
import { useUnclear } from '#ui/data/useUnclear';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type BloodUnit, bloodBankService, type TransfusionRequest } from '../services/bloodBankService';
import {
  CROSSMATCH_METHODS,
  fromBloodComponentCode,
  fromBloodGroupCode,
  toCrossmatchMethodCode,
} from '../vocabulary';
import {
  computerResult,
  groupAsked,
  groupOnRecord,
  isGroupInDoubt,
  patientInWords,
  unitName,
} from './bloodRules';
import { CROSSMATCH_RESULTS } from './bloodWords';

/**
 * Compared with the chosen method as exact text, so it has to match the entry in
 * CROSSMATCH_METHODS letter for letter. Otherwise no result would be filled in and the check for a
 * missing group would be skipped.
 */
const COMPUTER = 'Computer Crossmatch';
const PREFILLED =
  "Pre-filled as Compatible — this candidate already passed ABO/Rh compatibility to be listed. Computer crossmatch here only checks ABO/Rh, not antibody-screen history — override the result if there's a clinical reason to.";

interface CrossmatchModalProps {
  request: TransfusionRequest;
  /** The units that are free, and the one whose button was pressed. */
  candidates: readonly BloodUnit[];
  unit: BloodUnit;
  /**
   * Everything that shows the unit or the request and has to be read again after saving.
   */
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/** Whether a unit goes with the patient's blood; a compatible one is kept for them from then on. */
export function CrossmatchModal(props: CrossmatchModalProps) {
  const { request, candidates, unit, reload, onClose } = props;
  const candidateOf = (id: string) => candidates.find(candidate => idOf(candidate) === id);
  // The candidates can change while the dialog is open. A chosen unit that has dropped out then
  // shows as an empty selection and is refused by the check, although its id is still in the
  // draft.
  const isFree = (id: string) => candidateOf(id) !== undefined;
  // Only a definite false from goesWith counts as a misfit. An id that is not among the candidates
  // is no misfit either; isFree deals with that case.
  const misfits = (id: string) => {
    const candidate = candidateOf(id);
    return candidate !== undefined && goesWith(candidate, groupOnRecord(request)) === false;
  };
  // An empty group on the record means that nothing confirms the patient's blood, even if the
  // request names a group.
  const isGroupKnown = groupOnRecord(request) !== '';
  /** What one bag has shown says nothing of another; what a computer compares is known at once. */
  const resultWith = (method: string, id: string) =>
    method === COMPUTER ? computerResult(request, candidateOf(id)) : '';
  const unclear = useUnclear();
  const draft = useDraft({
    first: { bloodUnitId: idOf(unit), method: CROSSMATCH_METHODS[0] ?? '', result: '', notes: '' },
    // The rules for the result share one key, so a later one replaces an earlier message.
    // "Compatible" by computer with no group on record is refused, while the same result by
    // another method passes this rule. An incompatible result is accepted in either case, because
    // it keeps no unit for the patient.
    check: ({ bloodUnitId, method, result }) => ({
      ...(!isFree(bloodUnitId) && { bloodUnitId: 'Please select a candidate blood unit.' }),
      ...(!result && { result: 'Please select a crossmatch result.' }),
      ...(result === 'compatible' &&
        misfits(bloodUnitId) && { result: `Not with the record's group, ${groupOnRecord(request)}.` }),
      ...(result === 'compatible' &&
        method === COMPUTER &&
        !isGroupKnown && { result: 'A computer only compares groups, and the record names none.' }),
    }),
    // Notes of spaces only are left out of the request.
    async save({ bloodUnitId, method, result, notes }) {
      await bloodBankService.performCrossmatch(idOf(request), {
        bloodUnitId,
        method: toCrossmatchMethodCode(method),
        result,
        ...(notes.trim() && { notes: notes.trim() }),
      });
      // Handed to the success message, which then reads, for example, "Crossmatch recorded:
      // compatible."
      return result;
    },
    done: result => `Crossmatch recorded: ${result}.`,
    failed: 'Failed to record crossmatch.',
    // The unit may have gone to somebody else meanwhile; after a lost answer the same can be sent once more.
    reload,
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const nameOf = (candidate: BloodUnit) => {
    const blood = [fromBloodGroupCode(candidate.bloodGroup), fromBloodComponentCode(candidate.component)];
    return `${unitName(candidate)} — ${blood.join(' ')}`;
  };
  // On the unit field, value and onChange stand after the spread field props so that they replace
  // them. Each change of unit or method sets the result in the same step, which also discards one
  // picked by hand, so a result never carries over from another bag.
  return (
    <FormDialog
      title="Perform Crossmatch"
      sub={`${patientInWords(request)} · needs ${fromBloodGroupCode(groupAsked(request))}`}
      draft={draft}
      submit="Record Crossmatch"
      onClose={onClose}
    >
      {unclear.hint}
      <Select
        label="Candidate Unit"
        withAsterisk
        mb="md"
        placeholder="Select a unit..."
        data={candidates.map(candidate => ({ value: idOf(candidate), label: nameOf(candidate) }))}
        {...draft.field('bloodUnitId')}
        value={isFree(draft.values.bloodUnitId) ? draft.values.bloodUnitId : null}
        onChange={chosen =>
          draft.change({ bloodUnitId: chosen ?? '', result: resultWith(draft.values.method, chosen ?? '') })
        }
      />
      <Select
        label="Method"
        withAsterisk
        mb="md"
        allowDeselect={false}
        data={CROSSMATCH_METHODS}
        value={draft.values.method}
        onChange={method =>
          draft.change({ method: method ?? '', result: resultWith(method ?? '', draft.values.bloodUnitId) })
        }
      />
      {isGroupInDoubt(request) && (
        <Alert role="alert" color="critical" mb="md" title="Two blood groups">
          The request says {String(fromBloodGroupCode(groupAsked(request)))}, the patient's record{' '}
          {groupOnRecord(request)}. Ask the ward, and take a new sample where nobody is sure.
        </Alert>
      )}
      {!isGroupKnown && (
        <Alert role="alert" color="critical" mb="md" title="Blood group not known">
          {String(fromBloodGroupCode(groupAsked(request)))} was asked for, and nothing on the record confirms
          it. Group a sample of the patient first.
        </Alert>
      )}
      {resultWith(draft.values.method, draft.values.bloodUnitId) && (
        <Alert color="yellow" mb="md">
          {PREFILLED}
        </Alert>
      )}
      <Select
        label="Result"
        withAsterisk
        mb="md"
        placeholder="Select result..."
        data={CROSSMATCH_RESULTS.options}
        {...draft.field('result')}
      />
      <Textarea label="Notes" rows={2} {...draft.field('notes')} />
    </FormDialog>
  );
}
