/*
 * Keeps track of consent in one trial: the versions of the form, the signed records, and the
 * totals of both. The versions come with `study`, the records and totals from a request of their
 * own, so adding a version has to reload the two. Withdrawals have a second source, `useWaiting`,
 * which knows those saved on this computer but not yet sent; they change the status tag, take away
 * the row actions and raise a red alert. Flagging, withdrawing and adding a version each end in a
 * call to `researchService`.
 */
import { Alert, Anchor, Button, FileInput, SimpleGrid, TextInput } from '@mantine/core';
import { useMemo, useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { typedList } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { dayColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { StoredDocument } from '../pieces';
import type { Consent, ConsentForm, Trial } from '../services/researchRecords';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { useWaiting } from '../useWaiting';
import { SIGNATURE_METHODS } from '../vocabulary';
import { ConsentRecord } from './ConsentRecord';
import type { TrialTabProps } from './TrialDetail';

/**
 * Stays outside the component because it needs no props or state, so the table gets the same array
 * on each render.
 */
const formColumns: Column<ConsentForm>[] = [
  {
    id: 'version',
    title: 'Version',
    width: 150,
    value: form => form.version,
    cell: form => (
      <span>
        {form.version} {form.isCurrent && <Tag color="good">Current</Tag>}
      </span>
    ),
  },
  { id: 'languages', title: 'Languages', value: form => form.languages.join(', ') },
  dayColumn('approved', 'Approved', form => form.approvedOn, { missing: '–', width: 130 }),
  {
    id: 'file',
    title: 'File',
    // A version can exist without a stored file and then shows a dash. With a file but no file
    // name, the link reads "Open".
    cell: form =>
      form.fileKey ? (
        <StoredDocument inline name={form.fileName || 'Open'} documentKey={form.fileKey} />
      ) : (
        '–'
      ),
  },
];

/** Whoever looks after a trial's participants: told by voice of what only waits on this computer. */
const toTell = ({ team }: Trial, ownId: string): string =>
  team
    .filter(({ studyRole, userId }) => ['coordinator', 'pi'].includes(studyRole) && userId !== ownId)
    .map(({ name }) => name)
    .join(' and ') || 'the study team';

/**
 * `reload` refreshes the trial, which holds the form versions; the consent records have their own
 * loader below. Both are needed after a new version.
 */
export function TrialConsentTab({ study, reload, onNavigate }: TrialTabProps) {
  const { can, me } = useResearch();
  const { isWithdrawn } = useWaiting();
  const consents = useLoaded({
    choice: [study._id],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.studyConsents(study._id, signal),
  });
  // The record itself serves as the switch: a dialog is open while its state holds a consent, and
  // setting it back to undefined closes it. That way a dialog cannot be open without knowing which
  // consent it is about.
  const [withdrawing, setWithdrawing] = useState<Consent>();
  const [shown, setShown] = useState<Consent>();
  const [isAdding, setIsAdding] = useState(false);
  const flag = useAction((consent: Consent) => researchService.flagReconsent(consent._id), {
    reload: consents,
    done: 'Flagged for the next visit',
  });
  const { data } = consents;
  // Stands in for a total when there is no data: null after a failed load, undefined while the
  // answer is still on its way. The tiles test `data` itself and not the number, so a real total
  // of 0 is passed on as 0.
  const failed = consents.error ? null : undefined;
  // Records whose study code has a withdrawal waiting on this computer. Before the first load
  // there are none, so the alert stays away until the records are there.
  const unsent = data?.items.filter(({ studyCode }) => isWithdrawn(studyCode)) ?? [];
  // Compares by object identity, which works because `unsent` is filtered from `data.items`, the
  // rows the table shows. A copied row would not be found, and its actions would come back.
  const isLeaving = (consent: Consent) => unsent.includes(consent);
  // `isWithdrawn` is a dependency because the status cell calls it; left out, the cells would go
  // on using the function of an earlier render and could miss a withdrawal just saved.
  const columns = useMemo<Column<Consent>[]>(
    () => [
      {
        id: 'code',
        title: 'Study ID',
        width: 130,
        value: consent => consent.studyCode,
        cell: ({ studyCode, candidateId }) => (
          <Anchor
            component="button"
            type="button"
            size="sm"
            onClick={() => onNavigate('candidate', { candidateId })}
          >
            {studyCode}
          </Anchor>
        ),
      },
      {
        id: 'form',
        title: 'Form',
        value: consent => consent.formVersion,
        // The two tags are independent. A participant on version 2 who needs the new form and has
        // been flagged shows "v2", "Consent again" and "Flagged for next visit" side by side.
        cell: consent => (
          <span>
            v{consent.formVersion} {consent.needsNewVersion && <Tag color="warning">Consent again</Tag>}{' '}
            {consent.reconsentFlagged && <Tag color="info">Flagged for next visit</Tag>}
          </span>
        ),
      },
      { id: 'language', title: 'Language', value: consent => consent.language },
      {
        id: 'signed',
        title: 'Signed',
        // A Date rather than the formatted day, so that the value keeps its place in time,
        // whatever way `formatDay` writes it.
        value: consent => new Date(consent.consentedAt),
        cell: twoLines(
          consent => formatDay(consent.consentedAt),
          consent => SIGNATURE_METHODS.label(consent.signatureMethod),
        ),
      },
      { id: 'taken', title: 'Taken by', value: consent => consent.takenByName || '–' },
      {
        id: 'status',
        title: 'Status',
        // This is the status from the server. A withdrawal that still waits on this computer
        // therefore counts as `valid` here, though the cell beside it says otherwise.
        value: consent => consent.status,
        // The server's word comes first: once it reports the withdrawal, the tag carries the date,
        // even if the local list still names the code. The local check then decides between the
        // waiting withdrawal and a valid consent.
        cell: consent =>
          consent.status === 'withdrawn' ? (
            <Tag color="neutral">Withdrawn {formatDay(consent.withdrawnAt)}</Tag>
          ) : isWithdrawn(consent.studyCode) ? (
            <Tag color="warning">Withdrawn, saved on this computer</Tag>
          ) : (
            <Tag color="good">Valid</Tag>
          ),
      },
    ],
    [onNavigate, isWithdrawn],
  );
  // The alert names whom to ring: `toTell` takes the coordinators and principal investigators of
  // the trial and leaves out the user. If the user is the coordinator and there is one
  // investigator, that investigator alone is named; if nobody is left, it says "the study team".
  return (
    <div className="rs-column">
      {unsent.length > 0 && (
        <Alert color="red" title="Nobody else knows of this withdrawal yet">
          {unsent.map(({ studyCode }) => studyCode).join(', ')}: saved on this computer only. Tell{' '}
          {toTell(study, me.userId)} now, by telephone, that no further contact is wanted. The server stops it
          once there is a connection.
        </Alert>
      )}
      <StatTiles
        flat
        tiles={[
          { label: 'Valid consents', value: data ? data.totals.valid : failed },
          {
            label: 'Need the current form',
            value: data ? data.totals.needsNewVersion : failed,
            detail: `Current version ${data?.currentVersion || '–'}`,
          },
          { label: 'Withdrawn', value: data ? data.totals.withdrawn : failed },
        ]}
      />
      <PageCard
        title="Consent form versions"
        flush
        tools={
          can('editStudies') &&
          study.status !== 'closed' && (
            <Button variant="default" size="xs" onClick={() => setIsAdding(true)}>
              + New version
            </Button>
          )
        }
      >
        <DataTable
          label="Consent form versions"
          rows={study.consentForms}
          columns={formColumns}
          empty="No consent form uploaded yet. Consent cannot be recorded until there is one."
        />
      </PageCard>
      <PageCard title="Consent records" flush>
        <ActionErrors of={[flag]} />
        <Loaded from={consents} failed="The consents could not be loaded.">
          {({ items }) => (
            <DataTable
              label="Consent records"
              rows={items}
              columns={columns}
              people
              onOpen={setShown}
              empty="No consent recorded yet. Record consent from a candidate who has been contacted."
              actions={consent =>
                consent.status === 'valid' && can('recordConsent') && !isLeaving(consent)
                  ? [
                      consent.needsNewVersion &&
                        !consent.reconsentFlagged && {
                          label: 'Flag for next visit',
                          disabled: flag.busy,
                          // One action serves all rows, so while one consent is being flagged the
                          // entry is disabled in the others too. It is offered just for a consent
                          // that needs the new form and has no flag yet.
                          onClick: () => void flag.run(consent),
                        },
                      {
                        label: 'Record withdrawal',
                        danger: true,
                        // Sends nothing yet. It opens the reason dialog, and `withdrawConsent`
                        // runs when the user confirms there.
                        onClick: () => setWithdrawing(consent),
                      },
                    ]
                  : []
              }
            />
          )}
        </Loaded>
      </PageCard>
      {shown && <ConsentRecord consent={shown} study={study} onClose={() => setShown(undefined)} />}
      {withdrawing && (
        <ReasonDialog
          title={`Record withdrawal for ${withdrawing.studyCode}`}
          message="Withdrawn participants are removed from future cohort runs for this trial and receive no further contact."
          placeholder="The study team reads it: no names, numbers or addresses"
          confirmLabel="Record withdrawal"
          maxLength={2000}
          danger
          reload={consents}
          done={`Withdrawal of ${withdrawing.studyCode} recorded`}
          onConfirm={reason => researchService.withdrawConsent(withdrawing, reason)}
          onClose={() => setWithdrawing(undefined)}
        />
      )}
      {isAdding && (
        <NewFormVersion
          studyId={study._id}
          onSaved={() => Promise.all([reload(), consents.reload()])}
          onClose={() => setIsAdding(false)}
        />
      )}
    </div>
  );
}

interface NewFormVersionProps {
  studyId: string;
  /**
   * Awaited as part of saving, so the promise has to cover whatever must be fresh before the
   * dialog closes; the tab passes the reloads of both the trial and the consents.
   */
  onSaved: () => Promise<unknown>;
  onClose: () => void;
}

function NewFormVersion({ studyId, onSaved, onClose }: NewFormVersionProps) {
  const draft = useDraft({
    first: { version: '', approvedOn: '', languages: 'English', file: null as File | null },
    // Returns one message per field at fault and an empty object if the draft will do, since
    // spreading false adds no key. A version of spaces counts as missing. The approval day and the
    // languages are not checked here.
    check: ({ version, file }) => ({
      ...(!version.trim() && { version: 'Give the version' }),
      ...(!file && { file: 'Choose the approved form file' }),
    }),
    // The steps depend on each other: the upload yields the key that the new version refers to. If
    // the upload fails, the function ends there and no version without its file is added.
    save: async ({ version, approvedOn, languages, file }) => {
      // The `!` rests on `check`, which reports a draft that has no file.
      const { key, name } = await researchService.uploadDocument(file!);
      // The version is trimmed just as `check` tested it, and `typedList` turns the typed line of
      // languages into the list the service takes.
      await researchService.addConsentForm(studyId, {
        version: version.trim(),
        languages: typedList(languages),
        fileKey: key,
        fileName: name,
        approvedOn,
      });
      // Waiting here keeps the success message and the closing of the dialog until the tables
      // behind it show the new version.
      await onSaved();
    },
    done: 'Consent form added',
    onDone: onClose,
  });
  const { field } = draft;
  return (
    <FormDialog
      title="New consent form version"
      sub='The new version becomes current. Existing participants show "Consent again" until they sign it.'
      draft={draft}
      submit="Add version"
      onClose={onClose}
    >
      <SimpleGrid cols={2} mb="md">
        <TextInput label="Version" withAsterisk maxLength={30} {...field('version')} />
        <DateInput label="Approved on" {...field('approvedOn')} />
      </SimpleGrid>
      <TextInput label="Languages" description="Separate with commas" mb="md" {...field('languages')} />
      <FileInput
        label="Approved form (PDF)"
        withAsterisk
        accept="application/pdf,image/*"
        placeholder="Choose a PDF or a picture"
        clearable
        mb="md"
        {...field('file')}
      />
    </FormDialog>
  );
}
