/*
 * Runs an assign as two steps, saving the draft and then calling the server, and sorts the outcome
 * into the states the footer shows. A confirmation belongs to a single run and is not remembered:
 * a question is answered by calling `assign` again with it.
 */
import { useRef, useState } from 'react';
import type { ApiError } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import type { AssignResult, PaperDifference, PossiblePatient } from '../../../services/documentReviewRecord';
import { type AssignConfirmation, assignReviewedDocument } from '../../../services/documentReviewService';
import type { SyncResult } from '../../drafts/syncDraft';

type Question = { mismatches: PaperDifference[] } | { candidates: PossiblePatient[] };

interface Refusal {
  code?: string;
  mismatches?: PaperDifference[];
  candidates?: PossiblePatient[];
  problems?: { errors?: string[] }[];
}

interface AssignOptions {
  save: () => Promise<SyncResult['outcome']>;
  /** Hears of every result, complete or not. */
  onResult: (result: AssignResult) => void;
  /** It failed, but the server may have done its part. */
  onUncertain: () => void;
}

/** Saves the draft and has the server write it into the record, with its questions on the way. */
export function useAssign(documentId: string, { save, onResult, onUncertain }: AssignOptions) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const [problems, setProblems] = useState<string[]>([]);
  const [question, setQuestion] = useState<Question>();
  const [partial, setPartial] = useState<AssignResult>();
  // A ref, because it changes at once; a second click before the next render would still see
  // `busy` as false.
  const underWay = useRef(false);

  // The code is looked at first, then a list of problems; whatever is left counts as a plain
  // failure. Problems of [{ errors: ['a', 'b'] }, {}] become ['a', 'b'].
  const refused = (failure: unknown) => {
    const { data } = failure as ApiError;
    const {
      code,
      mismatches = [],
      candidates = [],
      problems: found,
    } = (isRecord(data) ? data : {}) as Refusal;
    if (code === 'IDENTITY_MISMATCH') setQuestion({ mismatches });
    else if (code === 'POSSIBLE_DUPLICATE') setQuestion({ candidates });
    else if (Array.isArray(found)) setProblems(found.flatMap(({ errors = [] }) => errors));
    else {
      setError(apiErrorMessage(failure, 'Assign failed.'));
      onUncertain();
    }
  };

  const assign = async (confirmation?: AssignConfirmation) => {
    if (underWay.current) return;
    underWay.current = true;
    setBusy(true);
    setError('');
    setProblems([]);
    setQuestion(undefined);
    setPartial(undefined);
    try {
      const outcome = await save();
      // Any other outcome stops the run before the server would write from an older draft. The
      // early return still passes through `finally`, which frees the next run.
      if (outcome !== 'saved' && outcome !== 'clean')
        return setError('Your edits must be saved before assigning.');
      const result = await assignReviewedDocument(documentId, confirmation);
      // A partial result is kept for the footer's dialog and also reported to the caller below.
      if (!result.complete) setPartial(result);
      onResult(result);
    } catch (failure) {
      refused(failure);
    } finally {
      underWay.current = false;
      setBusy(false);
    }
  };

  return {
    assign,
    busy,
    error,
    problems,
    question,
    partial,
    dropQuestion: () => setQuestion(undefined),
    dropPartial: () => setPartial(undefined),
  };
}

export type Assigning = ReturnType<typeof useAssign>;
