import { Alert, Button, Group, Text } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { type ComponentType, useState } from 'react';
import { asText, type Fields, isEmptyValue } from '#core/kit/answers';
import { parseMoment, timeNow, today, toIsoDay } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { entryTime } from '../services/answerText';
import { type ClinicalFormRecord, clinicalFormsService } from '../services/clinicalFormsService';
import type { ClinicalFormDefinition, ClinicalFormEntry } from '../services/formDefinition';
import {
  answerOf,
  collectColumnBindings,
  readColumnBindings,
  repeatingSections,
  takesAnswer,
} from '../services/formRules';
import { CustomFormRenderer } from './CustomFormRenderer';
import { printForm } from './printForm';
import { settleAnswers } from './settleAnswers';
import { useSettledPatient } from './useSettledPatient';

interface ObservationsProps {
  formCode: string;
  patientId: string;
  admissionId?: string;
  readOnly?: boolean;
  onSaved?: () => void;
}

export interface ClinicalFormPanelProps {
  formCode: string;
  patientId: string;
  admissionId?: string;
  currentUserId?: string;
  readOnly?: boolean;
  /** Shows and records the lines of forms that are observation sheets. */
  observations?: ComponentType<ObservationsProps>;
  onSave?: () => void;
  onSign?: () => void;
}

const NOT_CONFIGURED =
  'This form type has not been configured yet. Please contact your system administrator to enable it.';
const NOT_FILLED =
  'Cannot print — the form has not been filled in yet. Please start and complete the form first.';

const ON_SHEET = 'This form is an observation sheet. It is filled in on the patient’s record.';

const isWhole = ({ storageStrategy }: ClinicalFormDefinition) => storageStrategy === 'submission';

/** The answers that a record holds. */
const answersOfRecord = (definition: ClinicalFormDefinition, record?: ClinicalFormRecord): Fields =>
  isWhole(definition) ? (record?.data ?? {}) : readColumnBindings(definition, record);

/** What is sent of the answers. An answer that was taken back must not stay in its column. */
function recordOfAnswers(definition: ClinicalFormDefinition, answers: Fields, before: Fields = {}): Fields {
  if (isWhole(definition)) return { data: answers };
  const cleared = Object.keys(before).filter(code => isEmptyValue(answerOf(answers, code)));
  const emptied = Object.fromEntries(cleared.map(code => [code, null]));
  return collectColumnBindings(definition, { ...answers, ...emptied });
}

/** Rows are recorded one by one, on their observation sheet: here they could not be saved. */
function withoutRows(definition: ClinicalFormDefinition): ClinicalFormDefinition {
  const inRows = repeatingSections(definition);
  if (inRows.size === 0) return definition;
  return {
    ...definition,
    sections: definition.sections.filter(({ key }) => !inRows.has(key)),
    fields: definition.fields.filter(({ section = '' }) => !inRows.has(section)),
  };
}

const writtenAt = ({ entryDate, createdAt }: ClinicalFormRecord) => entryDate ?? createdAt ?? '';

/** The first of the list, but for one that waits on this device and stands behind it. */
const latestOf = (entries: readonly ClinicalFormRecord[]): ClinicalFormRecord | undefined =>
  entries.reduce<ClinicalFormRecord | undefined>(
    (latest, each) => (latest && writtenAt(latest) >= writtenAt(each) ? latest : each),
    undefined,
  );

/** Whether an entry is of this stay, or of today: one of an earlier visit is no place for what is found now. */
function isOfNow(entry: ClinicalFormRecord, stayId?: string): boolean {
  const at = parseMoment(writtenAt(entry));
  return !at || toIsoDay(at) === today() || (stayId !== undefined && entry.admissionId === stayId);
}

/** One built-in form of a patient: its latest entry, with amending, signing off and printing. */
export function ClinicalFormPanel(props: ClinicalFormPanelProps) {
  const [unsaved, setUnsaved] = useState(false);
  const { patientId, admissionId } = useSettledPatient(props, unsaved);
  const code = props.formCode.toUpperCase();
  if (!patientId || !code) return null;
  return (
    <Panel
      key={[code, patientId, admissionId].join()}
      {...props}
      formCode={code}
      patientId={patientId}
      admissionId={admissionId}
      onUnsaved={setUnsaved}
    />
  );
}

async function loadPanel({ formCode, ...patient }: ClinicalFormPanelProps, signal: AbortSignal) {
  const { patientId, admissionId } = patient;
  const whose = { patientId, admissionId };
  const [definition, entries, context] = await Promise.all([
    clinicalFormsService.getDefinition(formCode, {}, signal),
    // Without the list nobody knows whether there is an entry, and a new one would hide it.
    clinicalFormsService.listEntries(formCode, whose, signal),
    clinicalFormsService.getContext(formCode, whose, signal).catch(() => null),
  ]);
  const hasRows = repeatingSections(definition).size > 0;
  // Sheets begin with their oldest line.
  const entry = hasRows ? entries.rows[0] : latestOf(entries.rows);
  return { definition: withoutRows(definition), hasRows, entry, context };
}

function Panel(props: ClinicalFormPanelProps & { onUnsaved: (isUnsaved: boolean) => void }) {
  const { formCode, patientId, admissionId, readOnly = false, onSave, onSign, onUnsaved } = props;
  const { observations: Observations } = props;
  const [isAmending, setIsAmending] = useState(false);
  const [isTyped, setIsTyped] = useState(false);
  const [isAnother, setIsAnother] = useState(false);
  const panel = useLoaded({
    choice: [formCode, patientId, admissionId],
    load: signal => loadPanel(props, signal),
  });
  // What a colleague enters meanwhile must not take the place of a form that somebody is filling in.
  const [shown, setShown] = useState(panel.data);
  if (shown !== panel.data && !isAmending && !isTyped) setShown(panel.data);
  const print = useAction(async () => {
    if (panel.data && !NetworkAvailabilityMonitor.getIsNetworkAvailable()) {
      const { definition, entry, context } = panel.data;
      return printForm({ definition, context, answers: entry && answersOfRecord(definition, entry) });
    }
    const { ok, error = '' } = await clinicalFormsService.openPrintable(formCode, { patientId, admissionId });
    if (ok) return;
    const isEmpty = /relation|does not exist|cannot store/.test(error);
    throw new Error(isEmpty ? NOT_FILLED : error || 'Could not print this form');
  });
  const sign = useAction((id: string) => clinicalFormsService.signEntry(formCode, id), {
    failed: 'Could not sign this form off',
    done: 'Signed off',
    reload: panel,
    onDone: onSign,
  });

  if (!panel.data || !shown) {
    if (!panel.error || panel.loading) return <p role="status">Loading form…</p>;
    const message = apiErrorMessage(panel.error, 'Could not load this form');
    if (message.includes('Unknown clinical form')) return <Alert color="warning">{NOT_CONFIGURED}</Alert>;
    return <LoadFailed what="Could not load this form" error={panel.error} onRetry={panel.reload} />;
  }
  const { definition, hasRows, entry: latest, context } = shown;
  const entry = isAnother ? undefined : latest;
  const sheet = { formCode, patientId, admissionId, readOnly, onSaved: onSave };
  // Nothing but lines: an empty form with a button that saves nothing would stand here.
  if (hasRows && !definition.fields.some(takesAnswer))
    return Observations ? <Observations {...sheet} /> : <Text size="sm">{ON_SHEET}</Text>;
  const before = answersOfRecord(definition, entry);
  const isSigned = entry?.isSigned === true;
  const isEdited = !readOnly && !isSigned && (!entry || isAmending);

  const toggle = async () => {
    if (!isAmending || (await mayLeave())) setIsAmending(!isAmending);
  };
  const save = async ({ data }: ClinicalFormEntry) => {
    let known = entry;
    const read = async () => {
      const { rows } = await clinicalFormsService.listEntries(formCode, { patientId, admissionId });
      // Where there was none, a second entry would hide the one that a colleague has made since.
      const newest = latestOf(rows);
      known = entry ? rows.find(({ id }) => id === entry.id) : newest?.id === latest?.id ? undefined : newest;
      return known && answersOfRecord(definition, known);
    };
    const answers = await settleAnswers(definition, { before, data, read });
    // What a colleague has answered meanwhile and was not chosen has to go as well.
    const held = known ? answersOfRecord(definition, known) : before;
    const stored = recordOfAnswers(definition, answers, held);
    const body = { patientId, ...(admissionId && { admissionId }), ...stored };
    const id = known?.id ?? entry?.id;
    // Without a connection it may reach the server hours later.
    const at = timeNow().toISOString();
    if (id) return clinicalFormsService.amendEntry(formCode, id, { ...body, amendedAt: at });
    return clinicalFormsService.addEntry(formCode, { ...body, entryDate: at });
  };
  return (
    <section aria-label={definition.formName}>
      <Oldness from={panel} />
      <Group gap="xs" mb="sm">
        <Button
          variant="default"
          size="xs"
          leftSection={<IconPrinter size={14} />}
          loading={print.busy}
          onClick={() => print.run()}
        >
          Print form
        </Button>
        {entry && !isSigned && !readOnly && (
          <>
            <Button variant="default" size="xs" onClick={toggle}>
              {isAmending ? 'View' : 'Amend'}
            </Button>
            <Button size="xs" disabled={isAmending} loading={sign.busy} onClick={() => sign.run(entry.id)}>
              Sign off
            </Button>
          </>
        )}
        {entry && !isOfNow(entry, admissionId) && !hasRows && !readOnly && (
          <Button variant="default" size="xs" disabled={isAmending} onClick={() => setIsAnother(true)}>
            New entry
          </Button>
        )}
        {/* Of an earlier visit it may tell of a cough that has gone. */}
        {entry && (
          <Text size="sm" c="gray.7">
            {[entryTime(writtenAt(entry)), asText(entry.recordedByName)].filter(Boolean).join(' · ')}
          </Text>
        )}
        {isSigned && (
          <Text size="sm" c="gray.7">
            Signed off — further findings go on the continuation sheet
          </Text>
        )}
        <SyncPendingBadge item={entry} />
      </Group>
      <ActionError of={print} />
      <ActionError of={sign} />
      <CustomFormRenderer
        // What is typed outlives a reload of the entry.
        key={`${entry?.id} ${isEdited || asText(entry?.updatedAt)}`}
        definition={definition}
        context={context}
        patientId={patientId}
        admissionId={admissionId}
        initialValues={before}
        readOnly={!isEdited}
        keepAs={isEdited ? `form ${formCode} ${patientId} ${entry?.id ?? 'new'}` : undefined}
        onSubmit={save}
        failed="Could not save this form"
        done={entry ? 'The form was amended' : 'The form was saved'}
        onSaved={() => {
          setIsAmending(false);
          setIsAnother(false);
          void panel.reload();
          onSave?.();
        }}
        onCancel={
          latest
            ? () => {
                setIsAmending(false);
                setIsAnother(false);
              }
            : undefined
        }
        onUnsaved={isUnsaved => {
          setIsTyped(isUnsaved);
          onUnsaved(isUnsaved);
        }}
      />
      {hasRows && Observations && <Observations {...sheet} />}
    </section>
  );
}
