/*
 * Shows the operative report of one booking in a dialog, lets somebody with the right to publish
 * edit it, and saves it as a PDF. The outer component loads the report and hands it to Report,
 * which holds the working copy of the fields and switches between the editor and the printed
 * sheet. Both views draw from one table of sections, so they list the same fields in the same
 * order. Publishing sends the working copy, then reloads; a changed publication state or time
 * gives Report a new key, and it starts over from what is stored.
 */
import { Alert, Button, Group, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { formatClock } from '#core/display/dates';
import { storageService } from '#core/files/storageService';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { savePdf } from '#ui/files/pdf';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { Letterhead } from '#ui/print/Letterhead';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { OperationPhoto } from '../services/theatreRecords';
import { pictureInline } from '../shared/photoFiles';
import { useInnerForms } from '../shared/useInnerForms';
import { type LoadedReport, loadReport } from './loadReport';
import type { OperativeReportFields, ReportField } from './reportDraft';
import './report.css';

export interface OperativeReportDocumentProps {
  bookingId: string;
  /** Feeds the draft and names the file. */
  booking: TheatreBooking;
  /** Whether this person may publish; left out, they may not. */
  canPublish?: boolean;
  onPublished?: () => void;
  onClose: () => void;
}

/**
 * The third member marks a long field: it gets a growing text area in the editor, and data-long on
 * the sheet.
 */
type Part = [title: string, fields: [name: ReportField, label: string, isLong?: true][]];

/**
 * An entry added or moved here changes the editor and the sheet alike. The names are checked
 * against ReportField, but a field missing from this table raises no type error: it would be
 * published without having been shown.
 */
const PARTS: Part[] = [
  [
    'Patient',
    [
      ['patientName', 'Name'],
      ['mrn', 'MRN'],
      ['dob', 'Date of birth'],
      ['age', 'Age'],
      ['sex', 'Sex'],
      ['hospital', 'Hospital'],
    ],
  ],
  [
    'Operation',
    [
      ['dateOfService', 'Date'],
      ['timeOfService', 'Time'],
      ['primarySurgeon', 'Surgeon'],
      ['assistants', 'Assistants'],
      ['anaesthetist', 'Anaesthetist'],
      ['nursing', 'Nursing'],
      ['preOpDiagnosis', 'Pre-operative diagnosis', true],
      ['postOpDiagnosis', 'Post-operative diagnosis', true],
      ['procedurePerformed', 'Procedure performed', true],
      ['indications', 'Indications', true],
      ['consent', 'Consent', true],
    ],
  ],
  [
    'Anaesthesia',
    [
      ['anaesthesiaType', 'Technique'],
      ['asaGrade', 'ASA grade'],
      ['anaesthesiaAgents', 'Agents', true],
      ['anaesthesiaNotes', 'Notes', true],
    ],
  ],
  [
    'Findings and course',
    [
      ['findings', 'Findings', true],
      ['description', 'Description', true],
      ['implants', 'Implants', true],
      ['specimens', 'Specimens', true],
      ['bloodLoss', 'Blood loss'],
      ['fluids', 'Fluids'],
      ['complications', 'Complications', true],
      ['counts', 'Counts', true],
    ],
  ],
  [
    'Afterwards',
    [
      ['disposition', 'Disposition'],
      ['postOpPlan', 'Post-operative plan', true],
      ['surgeonSignature', 'Surgeon'],
    ],
  ],
];

/** Pictures as the paper carries them; null for one that could not be had. */
const loadPictures = async (photos: readonly OperationPhoto[]): Promise<Record<string, string | null>> => {
  // One call asks for the addresses of all photos. If it rejects, so does this function, and the
  // caller then marks each photo as unavailable.
  const addresses = await storageService.getSignedUrls(photos.map(({ key }) => key));
  const found = await Promise.all(
    photos.map(async ({ key }) => {
      const address = addresses[key];
      // An absent address and an empty result both become null, because the sheet takes null for a
      // failed picture and undefined for one that is still on its way.
      return [key, (address && (await pictureInline(address))) || null] as const;
    }),
  );
  return Object.fromEntries(found);
};

interface SheetProps {
  fields: OperativeReportFields;
  photos: readonly OperationPhoto[];
  /**
   * Undefined until loading has ended; each photo then reads "Loading…".
   */
  pictures?: Readonly<Record<string, string | null>>;
  /** Who published it, and when: the surgeon's name below is no signature of theirs. */
  published: string;
}

/** The report as it is printed. */
function ReportSheet({ fields, photos, pictures = {}, published }: SheetProps) {
  // A field without text prints as a dash, so the reader sees that nothing was entered. Each photo
  // has three states by its entry in pictures: a text is used as the image source, null reads
  // "Image unavailable" and undefined reads "Loading…".
  return (
    <>
      <Letterhead title="Operative Report" />
      {PARTS.map(([title, rows]) => (
        <section key={title} className="op-part">
          <h3>{title}</h3>
          <dl>
            {rows.map(([name, label, isLong]) => (
              <div key={name} data-long={isLong} data-keep-together>
                <dt>{label}</dt>
                <dd>{fields[name] || '—'}</dd>
              </div>
            ))}
          </dl>
        </section>
      ))}
      {photos.length > 0 && (
        <section className="op-part">
          <h3>Photos</h3>
          {photos.map(({ key, caption }) => (
            <figure key={key} className="op-photo" data-keep-together>
              {pictures[key] ? (
                <img src={pictures[key]} alt={caption || 'Operation photo'} />
              ) : (
                <p>{pictures[key] === null ? 'Image unavailable' : 'Loading…'}</p>
              )}
              <figcaption>{caption}</figcaption>
            </figure>
          ))}
        </section>
      )}
      <p className="op-published">{published}</p>
    </>
  );
}

interface EditorProps {
  fields: OperativeReportFields;
  /**
   * Receives the whole new text of one field at each change; the owner merges it into its copy.
   */
  onChange: (name: ReportField, value: string) => void;
}

/**
 * Keeps no state of its own. What was typed lives in Report, so it survives a switch to the
 * printed view and back.
 */
const ReportEditor = ({ fields, onChange }: EditorProps) =>
  PARTS.map(([title, rows]) => (
    <section key={title} className="op-part">
      <h3>{title}</h3>
      <SimpleGrid cols={2} spacing="sm">
        {rows.map(([name, label, isLong]) =>
          isLong ? (
            <Textarea
              key={name}
              label={label}
              autosize
              minRows={2}
              value={fields[name]}
              onChange={event => onChange(name, event.currentTarget.value)}
            />
          ) : (
            <TextInput
              key={name}
              label={label}
              value={fields[name]}
              onChange={event => onChange(name, event.currentTarget.value)}
            />
          ),
        )}
      </SimpleGrid>
    </section>
  ));

/**
 * Goes by publishedAt alone: while that is empty, the text says draft.
 */
const publishedText = ({ publishedAt, publishedByName }: LoadedReport) =>
  publishedAt
    ? `Published by ${publishedByName || 'an unknown person'}, ${formatDay(publishedAt, 'short')} ${formatClock(publishedAt)}`
    : 'Draft, not published';

/**
 * Copies the loaded fields into state when it is mounted and doesn't follow later changes of the
 * report prop. The parent therefore has to give it a new key when another version arrives, or the
 * old text would stay on screen.
 */
function Report({
  report,
  onChanged,
  ...props
}: OperativeReportDocumentProps & {
  report: LoadedReport;
  onChanged: () => void;
}) {
  const { bookingId, booking, canPublish = false, onPublished, onClose } = props;
  const [fields, setFields] = useState(report.fields);
  // A draft opens in the editor for somebody who may publish. A published report opens as printed,
  // and so does a draft for a mere reader, who gets no button to change that.
  const [isEditing, setEditing] = useState(!report.isPublished && canPublish);
  const [pictures, setPictures] = useState<Record<string, string | null>>();
  // Set only while the printed view is rendered; the editor takes its place in the tree.
  const sheet = useRef<HTMLDivElement>(null);
  const prompt = usePrompt();
  // Compares by identity: the state starts as the very object in the report, and each edit creates
  // a new one. Typing a letter and deleting it again therefore still counts as a change.
  const isChanged = fields !== report.fields;
  const guard = useUnsaved(isChanged);
  useEffect(() => {
    let isShown = true;
    // If loading fails as a whole, each key gets null, so the sheet stops saying "Loading…" and
    // the download, which waits for pictures to be set, becomes available.
    void loadPictures(report.photos)
      .catch(() => Object.fromEntries(report.photos.map(({ key }) => [key, null])))
      .then(found => isShown && setPictures(found));
    // Drops a late answer after unmounting or after the photos have changed, so that it can't
    // overwrite the pictures of a newer set.
    return () => {
      isShown = false;
    };
  }, [report.photos]);

  /** A colleague may have published theirs while this one was written: it is not replaced without a word. */
  const mayReplace = async () => {
    // Asked afresh just before publishing, with publishedAt as the mark of the version. If a draft
    // was loaded with '' and the answer now carries a time, the two differ and the person has to
    // decide. If this read fails, the action ends before anything is published.
    const now = await operatingTheatresService.getReport(bookingId);
    if (!now.published || now.publishedAt === report.publishedAt) return true;
    return prompt.confirm({
      title: 'A newer report was published meanwhile',
      message: `${now.publishedByName || 'Somebody'} has published a report of this operation at ${formatClock(now.publishedAt)}. Yours would take its place, and theirs would be lost.`,
      confirmLabel: 'Replace it',
      cancelLabel: 'Not published yet',
      danger: true,
    });
  };
  const publish = useAction(
    async () => {
      // False means that the person kept the colleague's report. It is no error: the message stays
      // empty and onDone changes nothing, so the edits remain.
      if (!(await mayReplace())) return false;
      await operatingTheatresService.publishReport(bookingId, {
        report: fields,
        photos: report.photos.filter(({ key }) => key).map(({ key, caption }) => ({ key, caption })),
      });
      return true;
    },
    {
      done: isPublished =>
        isPublished ? `Operative report ${report.isPublished ? 're-published' : 'published'}` : '',
      failed: 'Failed to publish report',
      onDone: isPublished => {
        if (!isPublished) return;
        // Comes before the two callbacks, since the fields still differ from the loaded report at
        // this moment and the callbacks may close the dialog or replace this component.
        guard.saved();
        onPublished?.();
        onChanged();
      },
    },
  );
  // Up to two questions can come up: this one at each click, then the one in mayReplace if another
  // report has appeared since loading.
  const askToPublish = async () => {
    const yes = await prompt.confirm({
      title: report.isPublished ? 'Publish the report again?' : 'Publish this report?',
      message: `Everybody who may read the record of ${booking.patientNameSnapshot || 'this patient'} then sees it as it stands here, with your name as who published it.${
        report.isPublished ? ' It takes the place of the former one.' : ''
      }`,
      confirmLabel: 'Publish',
    });
    if (yes) void publish.run();
  };
  const download = useAction(
    async () => {
      const name = `operative-report-${booking.bookingNumber || bookingId}.pdf`;
      // The button is disabled while editing, so the sheet element exists when this runs. Success
      // is announced here and only for a truthy answer, which is why the action itself has done
      // set to false.
      if (await savePdf(name, sheet.current!, { title: 'Operative report' }))
        Toast.success('Operative report downloaded');
    },
    { done: false, failed: 'Failed to generate report PDF' },
  );
  // The download also waits for the pictures if there are photos, or the PDF would carry
  // "Loading…" in their place. The sheet shows the working copy, so with unpublished changes its
  // last line says so instead of naming a publisher whose text this no longer is.
  return (
    <>
      <ActionError of={publish} />
      <ActionError of={download} />
      {report.missing.length > 0 && (
        <Alert color="yellow" mb="md" title="This draft has gaps">
          Could not be loaded: {report.missing.join(', ')}. Please close it and open it again before you
          publish.
        </Alert>
      )}
      <Group justify="flex-end" mb="md" className="op-tools">
        <span>{publishedText(report)}</span>
        {canPublish && (
          <Button variant="default" onClick={() => setEditing(!isEditing)}>
            {isEditing ? 'See as printed' : 'Edit'}
          </Button>
        )}
        <SaveFileButton
          of={download}
          disabled={isEditing || (report.photos.length > 0 && !pictures)}
          title={isEditing ? 'See it as printed first' : undefined}
        >
          Download PDF
        </SaveFileButton>
        {canPublish && (
          <Button loading={publish.busy} onClick={() => void askToPublish()}>
            {report.isPublished ? 'Publish again' : 'Publish'}
          </Button>
        )}
      </Group>
      {isEditing ? (
        <ReportEditor fields={fields} onChange={(name, value) => setFields({ ...fields, [name]: value })} />
      ) : (
        <div ref={sheet} className="op-sheet">
          <ReportSheet
            fields={fields}
            photos={report.photos}
            pictures={pictures}
            published={isChanged ? 'Draft with changes that are not published' : publishedText(report)}
          />
        </div>
      )}
      <Group justify="flex-end" mt="md">
        <Button variant="default" onClick={() => guard.leave(onClose)}>
          Close
        </Button>
      </Group>
    </>
  );
}

/** The report of one operation: drafted from its records, completed by the surgeon, then published as it stands. */
export function OperativeReportDocument(props: OperativeReportDocumentProps) {
  const { bookingId, booking, onClose } = props;
  const onLeave = useInnerForms();
  const report = useLoaded({
    choice: [bookingId],
    load: signal => loadReport(bookingId, booking, signal),
  });
  // The key on Report joins state and time: a draft has "false " and, once published, "true" with
  // its time. That change discards the old working copy and mounts the stored report.
  return (
    <Dialog
      title="Operative Report"
      sub={[booking.patientNameSnapshot, booking.procedureNameSnapshot].filter(Boolean).join(' · ')}
      size={980}
      onClose={onClose}
      onLeave={onLeave}
    >
      <Loaded from={report} failed="Whether a report was published could not be loaded.">
        {found => (
          <Report
            key={`${found.isPublished} ${found.publishedAt}`}
            {...props}
            report={found}
            onChanged={() => void report.reload()}
          />
        )}
      </Loaded>
    </Dialog>
  );
}
