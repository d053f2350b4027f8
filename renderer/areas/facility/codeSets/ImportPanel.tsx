/*
 * Brings a CSV sheet of codes or search words into a code set in two rounds: the same request goes
 * out first as a trial and then for real, with the very rows that were tried. The state runs from
 * pick through checking and checked to importing and done, and failures lead back to pick or
 * checked. Importing is offered only after a check whose report allows it. When a failure leaves
 * the outcome open, the panel says so, asks for the list's present total and lets the caller
 * refresh.
 */
import { Button, FileButton, Loader } from '@mantine/core';
import { IconFileUpload } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { ApiError, statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { READING_TIME } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import {
  type CodeSetImportReport,
  type CodeSetRecord,
  codeSetsService,
  importReportOf,
} from '../services/codeSetsService';
import { logCodeSets } from './codeSetLog';
import {
  codeListTemplate,
  type ImportKind,
  type ImportSummary,
  type ParsedSheet,
  parseCodeListCsv,
  parseSearchWordsCsv,
  searchWordsTemplate,
  summariseImportReport,
} from './codeSetRules';
import './code-sets.css';

interface ImportPanelProps {
  set: CodeSetRecord;
  kind: ImportKind;
  /** After an import, and after one of which nobody knows whether it was done. */
  onDone: () => void;
  /**
   * Without it the header has no Close button.
   */
  onClose?: () => void;
}

/**
 * Holds what differs between the two kinds, so the component itself does not branch on them. Both
 * send functions take the same three arguments, the last of which marks a trial: true in check,
 * false in importing.
 */
const TEXTS = {
  codes: {
    title: 'Import codes',
    says: 'Codes are added or updated by code. Every row is checked first; if any row has an error, nothing is imported.',
    template: { name: 'code_list_template.csv', text: codeListTemplate },
    parse: parseCodeListCsv,
    send: codeSetsService.importEntries,
    list: codeSetsService.listEntries,
    many: 'codes',
    action: 'CODE_SET_ENTRIES_IMPORTED',
  },
  index: {
    title: 'Import search words',
    says: 'The sheet replaces this draft’s search words. Rows without a code are listed and left out.',
    template: { name: 'search_words_template.csv', text: searchWordsTemplate },
    parse: parseSearchWordsCsv,
    send: codeSetsService.importIndexTerms,
    list: codeSetsService.listIndexTerms,
    many: 'search words',
    action: 'CODE_SET_INDEX_IMPORTED',
  },
};

/**
 * The step decides which fields exist: a message only in pick, a file name in the others, rows and
 * a report only in the two of Ended.
 */
type State = { step: 'pick'; message?: string } | { step: 'checking' | 'importing'; file: string } | Ended;

/**
 * 'checked' stands for a finished trial, but also for an import that was refused or whose outcome
 * is unknown. The report's canImport tells whether the import may be started. The rows are kept so
 * that the file is not read a second time.
 */
interface Ended {
  step: 'checked' | 'done';
  file: string;
  rows: ParsedSheet['rows'];
  report: ImportSummary;
}

/**
 * Used where there are no lines to list. With canImport false the import button goes away, so the
 * rows can be sent again only after a file has been chosen and checked anew.
 */
const NO_LINES = { errors: [], warnings: [], skipped: [], canImport: false };
/**
 * The fallback is in lower case because it follows a colon, as in "codes.csv could not be checked:
 * the server did not answer."
 */
const reasonOf = (error: unknown) => apiErrorMessage(error, 'the server did not answer.');

/** A gateway's 502, or a server that fell over after it had written. */
const hasBrokenDown = (error: unknown) => (statusOf(error) ?? 0) >= 500;

/** The server may have done all of it, and only its answer is missing. */
const isUnknown = (error: unknown) =>
  hasBrokenDown(error) || (isRecord(error) && Boolean(error.isTimeout || error.isOffline));

/** An answer without a single number does not say that anything came in. */
const saysNothing = ({ rows, inserted, updated, imported, replaced }: CodeSetImportReport) =>
  rows + inserted + updated + imported + replaced === 0;

async function textOf(file: File): Promise<string> {
  try {
    return await file.text();
  } catch {
    // Reading can fail if, for example, the file was deleted after it was chosen. The new error
    // lands in the catch of check, which returns to the file choice.
    throw new Error('The file could not be read.');
  }
}

/** A sheet of codes or of search words: tried on the server, looked at, then imported as it was tried. */
export function ImportPanel({ set, kind, onDone, onClose }: ImportPanelProps) {
  const { title, says, template, parse, send, list, many, action } = TEXTS[kind];
  const [state, setState] = useState<State>({ step: 'pick' });
  const [chosen, setChosen] = useState(0);
  const isShown = useRef(false);
  useEffect(() => {
    // Set in the effect and not by an initial true: in development, Strict Mode runs the cleanup
    // and the effect once more on mounting, which would leave the ref at false.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  /** Whoever has gone on hears of it all the same. */
  const end = (next: Ended) => {
    setState(next);
    if (isShown.current) return;
    // By the time an import ends, 'checked' means that it was refused or is in doubt, hence the
    // error toast.
    const tell = next.step === 'done' ? Toast.success : Toast.error;
    tell(`${set.name}: ${next.report.summary}`, READING_TIME);
  };
  const saveTemplate = useAction(
    () => saveFile({ name: template.name, content: template.text(), type: 'text/csv;charset=utf-8;' }),
    { done: false },
  );

  const check = async (picked: File) => {
    const file = picked.name;
    try {
      setState({ step: 'checking', file });
      const { rows, error } = parse(await textOf(picked));
      // A sheet that cannot be parsed is reported by value, not thrown, and goes no further: the
      // server is not asked.
      if (error) return setState({ step: 'pick', message: `${file} was not read: ${error}` });
      // The flag comes after the spread and so wins over one in the answer: the summary is worded
      // as a trial in any case.
      const report = summariseImportReport(
        { ...(await send(set._id, rows, true)), dryRun: true },
        file,
        kind,
      );
      setState({ step: 'checked', file, rows, report });
    } catch (error) {
      setState({ step: 'pick', message: `${file} could not be checked: ${reasonOf(error)}` });
    }
  };

  const importing = useAction(
    async (file: string, rows: ParsedSheet['rows']) => {
      setState({ step: 'importing', file });
      const refused = (report: ImportSummary) => end({ step: 'checked', file, rows, report });
      try {
        const answer = await send(set._id, rows, false);
        // Errors can also come in an answer that did not fail. The report is then summarised like
        // a trial and not as a finished import.
        if (answer.errors.length > 0)
          return refused(summariseImportReport({ ...answer, dryRun: true }, file, kind));
        // Marked as a timeout so that isUnknown holds in the catch below. An answer with zeros in
        // all five counts is thus treated as a missing answer, not as a refusal; 3 updated codes
        // would be enough to pass.
        if (saysNothing(answer)) throw new ApiError('The answer cannot be read.', { isTimeout: true });
        const report = summariseImportReport({ ...answer, dryRun: false }, file, kind);
        end({ step: 'done', file, rows, report });
        logCodeSets(action, 'CodeSet', set._id);
      } catch (error) {
        // The order goes from certain to uncertain. Row errors in the failure's data are shown
        // first; then any failure that is surely a refusal, such as a 400 without lines, says that
        // nothing was imported; only a timeout, a lost connection or a 5xx reaches the question of
        // what the list holds.
        const told = importReportOf(isRecord(error) ? error.data : undefined);
        if (told.errors.length > 0)
          return refused(summariseImportReport({ ...told, dryRun: true }, file, kind));
        if (!isUnknown(error))
          return refused({ ...NO_LINES, summary: `Nothing was imported: ${reasonOf(error)}` });
        // One entry is enough, since only the total is read, as in "It holds 1,250 codes now." If
        // this call fails as well, that sentence is left out.
        const held = await list(set._id, { page: 1, limit: 1 }).catch(() => undefined);
        const now =
          held?.total === undefined ? '' : ` It holds ${held.total.toLocaleString('en')} ${many} now.`;
        const why = hasBrokenDown(error) ? 'the server broke down over it' : 'the server has not answered';
        refused({
          ...NO_LINES,
          summary: `Nobody knows yet whether ${file} was imported: ${why}.${now} Look at the list before you import it again.`,
        });
      }
      // Refusals have returned by now. This is reached after a success and after an unknown
      // outcome, where the list may have changed too.
      onDone();
    },
    { done: false, about: `the import into ${set.name}` },
  );

  const report = 'report' in state ? state.report : undefined;
  // While a check or an import runs, Close is locked and the file and import buttons are gone, so
  // a second run cannot be started from this panel.
  const isFree = state.step !== 'checking' && state.step !== 'importing';
  const lists = report && [
    { label: 'Errors (fix these in the sheet)', lines: report.errors, wrong: true },
    { label: 'Warnings', lines: report.warnings, wrong: false },
    { label: 'Left out', lines: report.skipped, wrong: false },
  ];
  return (
    <section className="crl-cs-import" aria-label={title}>
      <header>
        <h4>
          {title} into {set.name}
        </h4>
        {onClose && (
          <Button variant="subtle" size="compact-sm" disabled={!isFree} onClick={onClose}>
            Close
          </Button>
        )}
      </header>
      <p>{says}</p>
      <ActionError of={saveTemplate} />
      {'message' in state && state.message && (
        <p role="alert" data-wrong>
          {state.message}
        </p>
      )}
      {!isFree && (
        <p role="status">
          <Loader size={14} mr={6} />
          {state.step === 'importing' ? 'Importing…' : `Checking ${'file' in state ? state.file : ''}…`}
        </p>
      )}
      {report && (
        <p role="status" data-wrong={(!report.canImport && state.step === 'checked') || undefined}>
          <b>{report.summary}</b>
        </p>
      )}
      {lists?.map(
        ({ label, lines, wrong }) =>
          lines.length > 0 && (
            <section key={label} data-wrong={wrong || undefined} aria-label={label}>
              <b>{label}</b>
              <ul>
                {lines.map(line => (
                  <li key={line}>{line}</li>
                ))}
              </ul>
            </section>
          ),
      )}
      {isFree && (
        <div className="crl-cs-tools" style={{ justifyContent: 'flex-start' }}>
          {state.step === 'checked' && state.report.canImport && (
            <Button size="xs" onClick={() => importing.run(state.file, state.rows)}>
              Import {state.rows.length} rows
            </Button>
          )}
          <FileButton
            // Emptied, so that the same file can be chosen again once it is mended.
            key={chosen}
            accept=".csv,text/csv"
            inputProps={{ 'aria-label': 'CSV file' }}
            onChange={file => {
              // Raised for every choice; the new key mounts an empty input, while the chosen file
              // is already in hand for the check.
              setChosen(count => count + 1);
              if (file) void check(file);
            }}
          >
            {button => (
              <Button {...button} variant="default" size="xs" leftSection={<IconFileUpload size={14} />}>
                {state.step === 'pick' ? 'Choose CSV file…' : 'Choose another file…'}
              </Button>
            )}
          </FileButton>
          <SaveFileButton of={saveTemplate} variant="subtle" size="xs">
            Download the template
          </SaveFileButton>
        </div>
      )}
    </section>
  );
}
