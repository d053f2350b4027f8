import { Alert, Button, FileButton, Group, Loader, Text } from '@mantine/core';
import { IconAlertTriangle, IconFileUpload } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '../data/ActionError';
import { type ActionOptions, useAction } from '../data/useAction';
import { useLoaded } from '../data/useLoaded';
import { Dialog } from '../dialogs/Dialog';
import { QuestionFields } from '../dialogs/QuestionFields';
import { type Answers, answersOf, checkAnswers, firstAnswers, type Questions } from '../dialogs/questions';
import { useDraft } from '../dialogs/useDraft';
import { SaveFileButton } from './SaveFileButton';
import { type FileToSave, saveFile } from './saveFile';
import './import-dialog.css';

export interface ImportedRow {
  /** Its line in the file, so that people find it there. */
  line: number;
  name?: string;
  text: string;
  /** It is left out, or keeps the whole file out. Otherwise it is only worth a look. */
  wrong?: boolean;
}

/** What the server says that an import would do, or did. */
export interface ImportReport {
  /** How many rows are taken in; with none there is nothing to import. */
  ready: number;
  /** "12 to add · 3 to update · 1 skipped" */
  summary: string;
  rows?: readonly ImportedRow[];
}

interface ImportDialogProps<Sheet, Ask extends Questions>
  extends Pick<ActionOptions<unknown>, 'reload' | 'onDone'> {
  title: string;
  /** The words on the button: "Add 12 assets"; "Import 12" when left out. */
  submit?: (count: number) => string;
  /** Which columns there are, and what happens to rows that exist already. */
  children?: ReactNode;
  accept?: string;
  template?: FileToSave;
  /** Reads the file on this device: `readSheet`, or what the resource needs. A file it refuses is not sent. */
  read: (file: File) => Promise<Sheet>;
  /** The dry run: the server looks at every row and changes nothing. */
  check: (sheet: Sheet) => Promise<ImportReport>;
  /** Sends the same rows to stay; answers what was done: "12 medicines added, 3 updated". */
  apply: (sheet: Sheet, answers: Answers<Ask>) => Promise<string>;
  /** What the server wants to know besides, such as a reason. */
  ask?: Ask;
  onClose: () => void;
}

const NOTHING = {};

/** Takes in a file: chosen, tried on the server, looked at, and only then imported as it was tried. */
export function ImportDialog<Sheet, const Ask extends Questions = Record<never, never>>(
  props: ImportDialogProps<Sheet, Ask>,
) {
  const { title, accept = '.csv,text/csv', template, read, check, apply, onClose } = props;
  const { submit = count => `Import ${count.toLocaleString('en')}` } = props;
  const questions: Questions = props.ask ?? NOTHING;
  const [picked, setPicked] = useState<{ file: File; at: number }>();

  const tried = useLoaded({
    choice: [picked?.at],
    when: picked !== undefined,
    every: 0,
    load: async () => {
      const sheet = await read(picked!.file);
      return { sheet, report: await check(sheet) };
    },
  });
  const report = tried.data?.report;
  const saveTemplate = useAction(async () => template && saveFile(template));

  const draft = useDraft<Record<string, unknown>, string>({
    first: firstAnswers(questions),
    check: entered => checkAnswers(questions, entered),
    save: entered => sent(apply(tried.data!.sheet, answersOf(questions, entered) as Answers<Ask>)),
    done: text => text,
    reload: props.reload,
    onDone: (...outcome) => {
      onClose();
      props.onDone?.(...outcome);
    },
  });

  return (
    <Dialog
      title={title}
      size={640}
      onClose={onClose}
      onLeave={draft.leave}
      onSubmit={draft.submit}
      busy={draft.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={draft.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={draft.busy} disabled={!report?.ready || tried.loading}>
            {report?.ready ? submit(report.ready) : 'Import'}
          </Button>
        </>
      )}
    >
      <ActionError of={draft} />
      <ActionError of={saveTemplate} />
      {props.children && (
        <Text component="div" size="sm" mb="md">
          {props.children}
        </Text>
      )}
      <Group gap="sm" mb="md">
        <FileButton
          accept={accept}
          disabled={draft.busy}
          // Emptied, so that the same file can be chosen again once it is mended.
          key={picked?.at}
          onChange={file => file && setPicked({ file, at: Date.now() })}
        >
          {button => (
            <Button {...button} variant="default" leftSection={<IconFileUpload size={16} />} data-autofocus>
              {picked ? 'Choose another file' : 'Choose file'}
            </Button>
          )}
        </FileButton>
        {picked && <Text size="sm">{picked.file.name}</Text>}
        {template && (
          <SaveFileButton of={saveTemplate} variant="subtle" ml="auto">
            Download the template
          </SaveFileButton>
        )}
      </Group>
      {picked && tried.loading && (
        <Group gap="xs" mb="md" role="status">
          <Loader size={16} />
          <Text size="sm">Checking {picked.file.name}…</Text>
        </Group>
      )}
      {picked && Boolean(tried.error) && !tried.loading && (
        <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} mb="md">
          {picked.file.name} could not be checked: {apiErrorMessage(tried.error)}
        </Alert>
      )}
      {report && <Report of={report} />}
      {report && report.ready > 0 && <QuestionFields questions={questions} draft={draft} />}
    </Dialog>
  );
}

/** A long import may go on after the client has stopped waiting: a second one would come on top of it. */
async function sent<Result>(importing: Promise<Result>): Promise<Result> {
  try {
    return await importing;
  } catch (error) {
    if (!isRecord(error) || !error.isTimeout) throw error;
    throw new Error(
      'The server has not answered yet and may still be importing. Look at the list before you try again.',
    );
  }
}

function Report({ of: { summary, rows = [] } }: { of: ImportReport }) {
  return (
    <section className="ui-import" aria-label="What the import would do">
      <p role="status">{summary}</p>
      {rows.length > 0 && (
        <ul>
          {rows.map((row, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line may have several remarks, and they never move
            <li key={index} data-wrong={row.wrong || undefined}>
              <span>Line {row.line}</span>
              <b>{row.name}</b>
              <em>{row.text}</em>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
