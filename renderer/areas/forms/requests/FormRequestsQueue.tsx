/*
 * Gives form builders a queue of department requests, with a side panel for the chosen one and
 * dialogs to start or decline it. The tab decides which status is loaded; the panel looks its
 * request up in the loaded rows by id. The platform view uses its own service calls and can read
 * and decline, but not start or open forms. When a dialog succeeds it raises the shared change
 * event, and the listener here reloads the list.
 */
import { Button, Checkbox, Textarea, TextInput, UnstyledButton } from '@mantine/core';
import { IconPaperclip } from '@tabler/icons-react';
import { useEffect, useMemo, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { FactList } from '#ui/page/FactList';
import { SidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { badgeColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  FORM_REQUESTS_CHANGED_EVENT,
  type FormRequest,
  formatFileSize,
  formRequestsService,
  raiseFormRequestsChanged,
} from '../services/formRequestsService';
import { FORM_REQUEST_STATUSES, FORM_REQUEST_URGENCIES } from '../vocabulary';
import { formatRequestTime, requestedPlace } from './requestWords';
import './requests.css';

const FORM_REQUEST_QUEUE_TABS = [
  { value: 'open', label: 'Open' },
  { value: 'submitted', label: 'Waiting' },
  { value: 'in_progress', label: 'Being built' },
  { value: 'all', label: 'All' },
] as const;
/**
 * Taken from the list of tabs, so a tab added there is accepted by the state and sent as the
 * status without a second edit.
 */
type QueueTab = (typeof FORM_REQUEST_QUEUE_TABS)[number]['value'];

/**
 * The two states in which a request can still be declined.
 */
const isOpen = ({ status }: FormRequest) => status === 'submitted' || status === 'in_progress';

/**
 * The facility column exists only in the platform view, where rows come from several facilities;
 * within one facility it would repeat itself.
 */
const columnsOf = (platform: boolean): Column<FormRequest>[] => [
  {
    id: 'title',
    title: 'Request',
    value: ({ title }) => title,
    cell: ({ title, urgency, attachments }) => (
      <CellLines>
        <b>{title}</b>
        <small>
          {urgency !== 'routine' && FORM_REQUEST_URGENCIES.label(urgency)}{' '}
          {attachments.length > 0 && (
            <>
              <IconPaperclip size={12} aria-label="Files" /> {attachments.length}
            </>
          )}
        </small>
      </CellLines>
    ),
  },
  ...(platform
    ? [{ id: 'facility', title: 'Facility', value: (request: FormRequest) => request.facilityName }]
    : []),
  { id: 'department', title: 'Department', value: ({ departmentName }) => departmentName },
  {
    id: 'asked',
    title: 'Asked',
    // The value is the raw time, while the cell shows the name above the formatted time.
    value: ({ requestedAt }) => requestedAt,
    cell: twoLines(
      ({ requestedByName }) => requestedByName,
      ({ requestedAt }) => formatRequestTime(requestedAt),
    ),
  },
  badgeColumn('status', 'Status', ({ status }) => status, FORM_REQUEST_STATUSES, { width: 120 }),
];

interface FormRequestsQueueProps {
  onOpenForm?: (formId: string) => void;
  /**
   * Opens this request on arrival. Read only as the first state, so a later change of the prop has
   * no effect while the queue stays mounted.
   */
  initialRequestId?: string;
  /** The requests of all facilities, as the platform's own form builders see them. */
  platform?: boolean;
  /**
   * Called with the waiting count when it first arrives and when it changes. The platform list
   * carries no such count, so it isn't called there.
   */
  onCountChange?: (waiting: number) => void;
}

/** What departments ask the form builders for. */
export function FormRequestsQueue(props: FormRequestsQueueProps) {
  const { onOpenForm, initialRequestId, platform = false, onCountChange } = props;
  const [tab, setTab] = useState<QueueTab>('open');
  const [openId, setOpenId] = useState(initialRequestId);
  // Holds the request itself, not its id, so a refresh of the list or another tab doesn't pull it
  // away from the open dialog. The same goes for `declining`.
  const [starting, setStarting] = useState<FormRequest>();
  const [declining, setDeclining] = useState<FormRequest>();
  const loaded = useLoaded({
    view: [tab],
    // Both branches give an object with `requests`, so the table needn't know which view it is in;
    // only the facility's answer may also carry `waiting`.
    load: async () => {
      if (platform) return { requests: await formRequestsService.listForPlatform({ status: tab }) };
      return formRequestsService.listForFacility({ status: tab });
    },
    every: 45_000,
  });
  const { data, reload } = loaded;
  // Undefined while loading and in the platform view. A count of 0 is a real value and is passed
  // on.
  const waiting = data && 'waiting' in data ? data.waiting : undefined;
  useEffect(() => {
    if (waiting !== undefined) onCountChange?.(waiting);
  }, [waiting, onCountChange]);
  useEffect(() => listen(FORM_REQUESTS_CHANGED_EVENT, () => void reload()), [reload]);

  // The request from the notice that still has to be looked for; cleared after the first list has
  // been checked.
  const [asked, setAsked] = useState(initialRequestId);
  // Example: a notice leads to a request that was declined meanwhile. The Open tab doesn't hold
  // it, so the tab changes to All, and as openId is still set the panel appears once that list has
  // loaded.
  useEffect(() => {
    if (!asked || !data) return;
    // A notice may be older than the answer to its request.
    if (!data.requests.some(({ _id }) => _id === asked)) setTab('all');
    // Done whether or not it was found. Otherwise each refresh could push the user back to All
    // after choosing another tab.
    setAsked(undefined);
  }, [asked, data]);

  // Found anew in each loaded list, so the panel follows a changed status. It closes when the list
  // no longer holds the request, though openId is kept.
  const request = data?.requests.find(({ _id }) => _id === openId);
  // Beside an open request, which names its department, the others keep their place.
  const isNarrow = platform && request !== undefined;
  // Kept between renders and rebuilt only when the view or the narrowing changes.
  const columns = useMemo(
    () => columnsOf(platform).filter(({ id }) => !isNarrow || id !== 'department'),
    [platform, isNarrow],
  );
  // The two views open attachments through different calls; the index is the file's place within
  // the request.
  const openFile = useAction(
    (id: string, index: number) =>
      platform
        ? formRequestsService.openPlatformAttachment(id, index)
        : formRequestsService.openAttachment(id, index),
    { done: false },
  );

  // The key gives each request a fresh panel, so no state inside it carries over to the next one.
  // The foot depends on status: Decline for open requests, Start only for submitted ones, and the
  // link to the form only when one exists and the request wasn't declined.
  const panel = request && (
    <SidePanel
      key={request._id}
      title={request.title}
      sub={<FORM_REQUEST_STATUSES.Badge of={request.status} />}
      onClose={() => setOpenId(undefined)}
      foot={
        <>
          {isOpen(request) && (
            <Button variant="default" onClick={() => setDeclining(request)}>
              Decline…
            </Button>
          )}
          {!platform && request.formId && request.status !== 'declined' && (
            <Button variant="default" onClick={() => onOpenForm?.(request.formId)}>
              Open “{request.formName}”
            </Button>
          )}
          {!platform && request.status === 'submitted' && (
            <Button onClick={() => setStarting(request)}>Start building</Button>
          )}
        </>
      }
    >
      <p>{request.purpose}</p>
      <FactList
        facts={[
          ['Facility', platform && request.facilityName],
          ['Department', request.departmentName],
          ['Asked by', `${request.requestedByName} · ${formatRequestTime(request.requestedAt)}`, true],
          ['Screen', requestedPlace(request) || 'Not said'],
          ['Filled in by', request.fillerRoles.join(', ') || 'Not said'],
          ['How soon', FORM_REQUEST_URGENCIES.label(request.urgency)],
          ['Building', request.assignedToName],
          ['Declined', request.declineReason, true],
        ]}
      />
      <ActionError of={openFile} />
      {request.attachments.map(({ index = 0, name, size }) => (
        <UnstyledButton key={index} className="fr-file" onClick={() => void openFile.run(request._id, index)}>
          <IconPaperclip size={14} aria-hidden /> {name} <small>{formatFileSize(size)}</small>
        </UnstyledButton>
      ))}
    </SidePanel>
  );
  return (
    <>
      <Toolbar>
        <ViewTabs label="Requests" value={tab} onChange={setTab} options={FORM_REQUEST_QUEUE_TABS} />
      </Toolbar>
      <WithSidePanel panel={panel}>
        <Loaded from={loaded} failed="The requests could not be loaded.">
          {({ requests }) => (
            <DataTable
              label="Form requests"
              rows={requests}
              // Where it comes from stands in the panel beside it.
              columns={openId ? columns.filter(({ id }) => ['title', 'asked'].includes(id)) : columns}
              pageSize={25}
              openKey={openId}
              openLabel=""
              onOpen={({ _id }) => setOpenId(_id)}
              empty={tab === 'open' ? 'No department is waiting for a form.' : 'No requests here.'}
            />
          )}
        </Loaded>
      </WithSidePanel>
      {starting && (
        <StartRequestDialog
          request={starting}
          onClose={() => setStarting(undefined)}
          onStarted={formId => {
            // Closes the dialog before the form is opened; the event is raised even when no form
            // id came back, so the list shows the new status.
            setStarting(undefined);
            raiseFormRequestsChanged();
            if (formId) onOpenForm?.(formId);
          }}
        />
      )}
      {declining && (
        <DeclineRequestDialog
          request={declining}
          platform={platform}
          onClose={() => setDeclining(undefined)}
          onDeclined={() => {
            setDeclining(undefined);
            raiseFormRequestsChanged();
          }}
        />
      )}
    </>
  );
}

interface StartRequestDialogProps {
  request: FormRequest;
  onClose: () => void;
  onStarted: (formId: string) => void;
}

function StartRequestDialog({ request, onClose, onStarted }: StartRequestDialogProps) {
  const hasFiles = request.attachments.length > 0;
  const place = requestedPlace(request);
  // The title is cut to 120 characters to match the limit of the input, which doesn't shorten a
  // value set by code. Reading the paper form is ticked in advance only if there is a file to
  // read.
  const draft = useDraft({
    first: { name: request.title.slice(0, 120), readAttachments: hasFiles },
    // Counted without the outer blanks, so "  ab  " has 2 characters and is refused; the saved
    // name is trimmed the same way.
    check: ({ name }) => (name.trim().length < 3 ? { name: 'At least 3 characters' } : {}),
    // The flag is sent only when ticked: spreading false adds no key, so the service gets either
    // true or nothing.
    save: ({ name, readAttachments }) =>
      formRequestsService.start(request._id, {
        name: name.trim(),
        ...(readAttachments && { readAttachments: true as const }),
      }),
    done: 'Draft created',
    onDone: ({ formId }) => onStarted(formId),
  });
  // Wording for the busy button, as reading a paper form can take much longer than a plain start.
  const reading = draft.values.readAttachments ? 'Reading the form…' : 'Starting…';
  return (
    <FormDialog
      title="Start building"
      draft={draft}
      submit={draft.busy ? reading : 'Start draft'}
      onClose={onClose}
    >
      <p>
        A draft is created for {request.departmentName}
        {place && `, placed on “${place}” for that department only`}. You can change everything before
        publishing.
      </p>
      <TextInput label="Form name" data-autofocus maxLength={120} mb="md" {...draft.field('name')} />
      {hasFiles && (
        <Checkbox
          label="Read the attached paper form into the first draft (can take a minute)"
          {...draft.tick('readAttachments')}
        />
      )}
    </FormDialog>
  );
}

interface DeclineRequestDialogProps {
  request: FormRequest;
  /**
   * Chooses which of the two decline calls is used; the dialog looks the same in both views.
   */
  platform: boolean;
  onClose: () => void;
  onDeclined: () => void;
}

function DeclineRequestDialog({ request, platform, onClose, onDeclined }: DeclineRequestDialogProps) {
  const draft = useDraft({
    first: { reason: '' },
    // A reason is required because the department reads it. The length is checked on the trimmed
    // text, so blanks alone don't count.
    check: ({ reason }) => (reason.trim().length < 5 ? { reason: 'At least 5 characters' } : {}),
    // Sends the trimmed reason. The caller closes the dialog and raises the change event in
    // onDeclined, after the call has succeeded.
    save: ({ reason }) =>
      platform
        ? formRequestsService.declineForPlatform(request._id, reason.trim())
        : formRequestsService.decline(request._id, reason.trim()),
    done: 'Request declined. The department has been told why.',
    onDone: onDeclined,
  });
  return (
    <FormDialog
      title={`Decline “${request.title}”`}
      sub={request.departmentName}
      draft={draft}
      submit="Decline request"
      danger
      onClose={onClose}
    >
      <p>The department sees your reason. Point them to an existing form if there is one.</p>
      <Textarea
        label="Reason"
        rows={4}
        maxLength={1000}
        data-autofocus
        withAsterisk
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
