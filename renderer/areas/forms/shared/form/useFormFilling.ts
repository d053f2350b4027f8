/*
 * Holds a form's answers and repeating rows, works out what follows from them, and tells what
 * would be lost by leaving. Prefilled facts and initial values make up the starting point; entered
 * drafts and typing kept from an earlier session lie over it and so count as unsaved. Every change
 * runs through `answer` or `changeRows`, after which the computed values, the listener and the
 * kept copy follow by themselves. After a successful save the caller must call `keep`, or the same
 * answers still count as unsaved.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { isEmptyValue } from '#core/kit/answers';
import { asTyped, formatDateTime, formatDay, parseMoment } from '#core/kit/dates';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { computeForm } from '../../services/formComputation';
import type {
  ClinicalFormContext,
  ClinicalFormDefinition,
  ClinicalFormEntry,
  FormAnswers,
  FormRow,
} from '../../services/formDefinition';
import {
  answerOf,
  DERIVED_FIELD_CODES,
  fieldsOfSection,
  repeatingSections,
  validateFormValues,
  validateRows,
} from '../../services/formRules';
import { withoutSensitive } from '../../services/sensitiveQuestions';
import type { CustomFormRendererProps } from '../formTypes';
import { haveChanged, isMoment } from './formLayout';

type FormRows = Readonly<Record<string, readonly FormRow[]>>;
type RowProblems = Readonly<Record<string, ReturnType<typeof validateRows>>>;

const NONE: FormAnswers = {};
const NO_ROWS: FormRows = {};

/** What the record knows, in words where it is a time. */
export function coreAnswers(core: FormAnswers | undefined): FormAnswers {
  // A bare day such as "2026-03-10" is no moment for `isMoment` and passes through unchanged.
  const words = Object.entries(core ?? NONE).map(([code, value]) => [
    code,
    isMoment(value) ? formatDateTime(asTyped(value), 'short') : value,
  ]);
  return Object.fromEntries(words);
}

/**
 * `Math.random()` may give few digits: 0.5 is "0.i" in base 36, so "i" is padded to "i00000".
 */
const newKey = () => `row-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;

interface Filling
  extends Pick<
    CustomFormRendererProps,
    | 'initialValues'
    | 'enteredValues'
    | 'initialRows'
    | 'keepAs'
    | 'check'
    | 'onValuesChange'
    | 'recordedAt'
    | 'patientId'
    | 'admissionId'
  > {
  definition: ClinicalFormDefinition;
  context?: ClinicalFormContext | null;
}

const SENSITIVE_AGAIN = 'Sensitive answers are kept on no computer: please enter them again.';

interface KeptForm {
  answers: FormAnswers;
  rows: FormRows;
}

/** The answers of a form while somebody fills it in, and everything that follows from them. */
export function useFormFilling(props: Filling) {
  const { keepAs = '' } = props;
  // Read once, at the first render: a later change of `keepAs` does not bring in other kept
  // answers.
  const [before] = useState(() => (keepAs ? keptTyping<KeptForm>(keepAs) : undefined));
  const { definition, context, initialValues, initialRows = NO_ROWS, check, onValuesChange } = props;
  const prefill = context?.prefill;
  const [known, setKnown] = useState(prefill);
  const [start, setStart] = useState<FormAnswers>(() => ({ ...prefill, ...initialValues }));
  // Later spreads win: typing kept from before beats a draft, and a draft beats the starting
  // values.
  const [answers, setAnswers] = useState(() => ({ ...start, ...props.enteredValues, ...before?.answers }));
  const [startRows, setStartRows] = useState(initialRows);
  const [rows, setRows] = useState(before?.rows ?? initialRows);
  const [errors, setErrors] = useState<Readonly<Record<string, string>>>({});
  const [rowErrors, setRowErrors] = useState<RowProblems>({});

  // The record's facts may come after the first answers, which they never replace.
  if (prefill !== known) {
    // Setting state while rendering makes React start over before anything is drawn, and `known`
    // ends that loop. A `prefill` object built anew at each render of the calling component would
    // never let it end.
    setKnown(prefill);
    // Merged into the start as well as the answers, so that facts which arrive late do not look
    // like unsaved work.
    setStart(now => ({ ...prefill, ...now }));
    setAnswers(now => ({ ...prefill, ...now }));
  }

  const core = useMemo(() => coreAnswers(context?.core), [context?.core]);
  // The record's core facts win here, for computing and validating; `entry` sends `answers`
  // without them.
  const display = useMemo(() => ({ ...answers, ...core }), [answers, core]);
  const patientBirthDate = context?.patient?.dateOfBirth ?? null;
  const worked = useMemo(
    () => computeForm(definition, display, { patientBirthDate, now: parseMoment(props.recordedAt) }),
    [definition, display, patientBirthDate, props.recordedAt],
  );

  const listener = useRef(onValuesChange);
  useEffect(() => {
    // Runs before the effect below, which therefore calls the newest listener, while a new
    // listener alone causes no call.
    listener.current = onValuesChange;
  });
  const { computed, bands } = worked;
  useEffect(() => listener.current?.(answers, { computed, bands }), [answers, computed, bands]);

  const answer = useCallback((code: string, value: unknown) => {
    setAnswers(now => ({ ...now, [code]: value }));
    setErrors(now => {
      // Returning the same object spares a render when the question had no problem.
      if (!Object.hasOwn(now, code)) return now;
      const { [code]: _, ...others } = now;
      return others;
    });
  }, []);
  const changeRows = (section: string, change: (rows: readonly FormRow[]) => readonly FormRow[]) => {
    setRows(now => ({ ...now, [section]: change(now[section] ?? []) }));
    setRowErrors(now => ({ ...now, [section]: {} }));
  };

  /** Marks what is wrong; true when nothing is. */
  const validate = (): boolean => {
    // Where both find a problem with one question, the definition's message replaces that of
    // `check`. Hidden questions are not validated.
    const found = {
      ...check?.(worked.values),
      ...validateFormValues(definition, display, field => worked.shown.has(field.code)),
    };
    const inRows = [...repeatingSections(definition)].map(
      section => [section, validateRows(fieldsOfSection(definition, section), rows[section] ?? [])] as const,
    );
    setErrors(found);
    setRowErrors(Object.fromEntries(inRows));
    return Object.keys(found).length === 0 && inRows.every(([, rows]) => Object.keys(rows).length === 0);
  };

  const entry = (): ClinicalFormEntry => {
    // Only `undefined` is left out. An emptied answer, "" or null, is sent, so the server can
    // learn that it was taken back.
    const data = Object.entries(answers).filter(
      ([code, value]) => value !== undefined && !DERIVED_FIELD_CODES.includes(code),
    );
    return {
      formCode: definition.formCode,
      formVersion: definition.version,
      patientId: props.patientId,
      admissionId: props.admissionId ?? context?.admission?.id ?? null,
      data: Object.fromEntries(data),
      rows,
    };
  };

  // Rows are compared by identity: adding one and removing it again still counts as unsaved.
  // Answers are compared by content, so a text typed and deleted does not.
  const unsaved = rows !== startRows || haveChanged(start, answers);
  // Whoever uses this computer next could read the rest.
  const open = useMemo(() => withoutSensitive(definition.fields), [definition.fields]);
  const kept = useMemo<KeptForm>(() => {
    const openRows = Object.entries(rows).map(([section, lines]) => [section, lines.map(open)]);
    return { answers: open(answers), rows: Object.fromEntries(openRows) };
  }, [open, answers, rows]);
  // What the form would hold if it were opened from the kept copy. Any difference from the present
  // answers is a sensitive one that gets lost, which is when `SENSITIVE_AGAIN` is passed on.
  const again = { ...start, ...kept.answers };
  const isWorthIt = keepAs !== '' && (rows !== startRows || haveChanged(start, again));
  const forget = useKeptTyping(keepAs, isWorthIt ? kept : undefined, {
    without: haveChanged(again, answers) || haveChanged(kept.rows, rows) ? SENSITIVE_AGAIN : undefined,
  });

  return {
    answers,
    worked,
    /** Of which day a value from the record is. */
    recordedOn: (code: string) => formatDay(context?.prefillDays?.[code], 'short', ''),
    /** Nobody has entered or changed it here: a weight may be of last year. */
    isFromRecord: (code: string) => {
      // Compared strictly: 61 from the record and "61" typed by hand differ, so the typed one
      // counts as entered.
      const filledIn = answerOf(prefill ?? NONE, code);
      return !isEmptyValue(filledIn) && answers[code] === filledIn && initialValues?.[code] === undefined;
    },
    rows,
    errors,
    rowErrors,
    unsaved,
    answer,
    changeRow: (section: string, place: number, change: FormAnswers) =>
      changeRows(section, now => now.map((row, at) => (at === place ? { ...row, ...change } : row))),
    addRow: (section: string) => changeRows(section, now => [...now, { _key: newKey() }]),
    removeRow: (section: string, place: number) =>
      changeRows(section, now => now.filter((_, at) => at !== place)),
    validate,
    /** Problems that only the server found. */
    showErrors: (found: Readonly<Record<string, string>>) => setErrors(found),
    entry,
    /** What stands there now is kept elsewhere: leaving loses nothing. */
    keep: () => {
      // The present answers and rows become the new start, which makes `unsaved` false at the next
      // render.
      forget();
      setStart(answers);
      setStartRows(rows);
    },
  };
}

export type FormFilling = ReturnType<typeof useFormFilling>;
