/*
 * Shows a department the forms it has asked for and lets entitled users ask for more, attach paper
 * forms or withdraw. Rights and requests are loaded together, for the chosen filter, and passed
 * down to the rows. Rows and the request dialog report success through one notice held by the
 * screen. After a change a row raises a window event; the screen listens for it and reloads, so
 * rows never edit the list themselves.
 */
import { Button, Text, UnstyledButton } from '@mantine/core';
import { IconPaperclip, IconPlus } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { statusOf } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { customFormsErrorText } from '../services/customFormsService';
import {
  FORM_REQUESTS_CHANGED_EVENT,
  type FormRequest,
  type FormRequestRights,
  formatFileSize,
  formRequestsService,
  FORM_REQUEST_ATTACHMENT_RULES as RULES,
  raiseFormRequestsChanged,
} from '../services/formRequestsService';
import { FORM_REQUEST_STATUSES, FORM_REQUEST_URGENCIES } from '../vocabulary';
import { RequestFormDialog } from './RequestFormDialog';
import { formatRequestTime, requestedPlace } from './requestWords';
import './requests.css';

interface DepartmentFormRequestsScreenProps {
  departmentId: string;
  departmentName?: string;
  /** `requests: 'all'` also shows those that were answered: a notice leads to one of them. */
  asked?: Fields;
}

/** What became of a request, as its department reads it. */
function outcomeOf(request: FormRequest): string {
  // Turns the status into one sentence, or an empty string when there is nothing to tell, in which
  // case the row draws no paragraph.
  const { status, assignedToName, formName, decidedByName, declineReason } = request;
  // Works without names: with no assignee and no form it reads "A form builder is building it."
  if (status === 'in_progress')
    return `${assignedToName || 'A form builder'} is building it${formName && ` (“${formName}”)`}.`;
  // A published request without a form name falls through to the empty string, as there would be
  // nothing to quote.
  if (status === 'published' && formName) return `Live as “${formName}”.`;
  return status === 'declined' ? `Declined by ${decidedByName || 'the facility'}: ${declineReason}` : '';
}

/** The forms that a department has asked the facility to build. */
export function DepartmentFormRequestsScreen(props: DepartmentFormRequestsScreenProps) {
  const { departmentId, departmentName, asked } = props;
  const [filter, setFilter] = useState<'open' | 'all'>('open');
  // The last `asked` that was acted on, kept to notice when a new one arrives.
  const [answered, setAnswered] = useState<Fields>();
  // Runs during rendering, so the filter is right before anything is drawn. The objects are
  // compared by identity: as long as the same one is passed, the user can switch back to Open
  // without being overruled. Storing it first is what stops the repeated render from coming here
  // again.
  if (asked !== answered) {
    setAnswered(asked);
    if (asked?.requests === 'all') setFilter('all');
  }
  const [isAsking, setAsking] = useState(false);
  const [notice, setNotice] = useState('');
  // The department is the choice and the filter only a view of it. Both requests run side by side,
  // and if either fails the whole load fails, so rows are never drawn without the rights that
  // govern their buttons.
  const loaded = useLoaded({
    choice: [departmentId],
    view: [filter],
    load: async () => {
      const [rights, requests] = await Promise.all([
        formRequestsService.rights(departmentId),
        formRequestsService.listForDepartment(departmentId, filter),
      ]);
      return { rights, requests };
    },
    every: 45_000,
  });
  const { data, error, reload } = loaded;
  // The listener is renewed when `reload` changes, and `listen` supplies the cleanup, so events
  // reach the current loader.
  useEffect(() => listen(FORM_REQUESTS_CHANGED_EVENT, () => void reload()), [reload]);
  // Undefined until the first load ends. The button needs a true canRequest and the hint an
  // explicit false, so neither flashes up while loading.
  const rights = data?.rights;

  // Only for a load that failed with nothing to show. When a later refresh fails, the data from
  // before is still there and the page stays in place.
  if (!data && error && !loaded.loading)
    return (
      <LoadFailed
        what={
          statusOf(error) === 403
            ? 'You don’t have access to this department’s form requests.'
            : 'The form requests could not be loaded.'
        }
        error={new Error(customFormsErrorText(error))}
        onRetry={reload}
      />
    );
  return (
    <PageCard
      title="Form requests"
      flush
      tools={
        rights?.canRequest && (
          <Button size="xs" leftSection={<IconPlus size={14} />} onClick={() => setAsking(true)}>
            Request a form
          </Button>
        )
      }
    >
      <Toolbar>
        <ViewTabs
          label="Form requests"
          value={filter}
          onChange={setFilter}
          options={[
            { value: 'open', label: 'Open' },
            { value: 'all', label: 'All' },
          ]}
        />
        <Text size="sm">
          Forms {departmentName || 'this department'} asked the facility to build.
          {rights?.canRequest === false &&
            ' Department Admins, the head of department and doctors on the department can ask for one.'}
        </Text>
      </Toolbar>
      {notice && (
        <p role="status" className="fd-text">
          {notice}
        </p>
      )}
      <Loaded
        from={loaded}
        isEmpty={({ requests }) => requests.length === 0}
        empty={
          filter === 'open' ? 'No open form requests.' : 'This department hasn’t asked for any forms yet.'
        }
      >
        {({ requests, rights: may }) => (
          <SteadyList as="div">
            {requests.map(request => (
              <RequestRow
                key={request._id}
                departmentId={departmentId}
                request={request}
                rights={may}
                onSaid={setNotice}
              />
            ))}
          </SteadyList>
        )}
      </Loaded>
      {isAsking && (
        <RequestFormDialog
          {...props}
          touchpoints={rights?.screens ?? []}
          onClose={() => setAsking(false)}
          onCreated={({ title }, failed) => {
            // The request exists by now even if some files failed, so the dialog closes either way
            // and the notice lists the files that weren't attached.
            setAsking(false);
            // Goes back to the open requests, the list where a request just sent belongs.
            setFilter('open');
            setNotice(
              failed.length > 0
                ? `Request sent, but some files weren’t attached: ${failed.join('; ')}`
                : `Request for “${title}” sent to the form builders.`,
            );
          }}
        />
      )}
    </PageCard>
  );
}

interface RequestRowProps {
  departmentId: string;
  request: FormRequest;
  rights: FormRequestRights;
  onSaid: (text: string) => void;
}

function RequestRow({ departmentId, request, rights, onSaid }: RequestRowProps) {
  const { _id, title, purpose, status, urgency, attachments, fillerRoles } = request;
  const prompt = usePrompt();
  // The file input is hidden; the visible button clicks it through this ref.
  const chooser = useRef<HTMLInputElement>(null);
  const user = getCurrentUser();
  // Without the check for a present requestedById, a request lacking one would match a user whose
  // `_id` or `id` is undefined and count as one's own.
  const isOwn = Boolean(request.requestedById) && [user?._id, user?.id].includes(request.requestedById);
  // Answered requests can no longer be changed from here: the whole footer disappears for them.
  const isOpen = status === 'submitted' || status === 'in_progress';
  // The person who asked may act on the request, and so may anyone with the right to manage the
  // department's requests.
  const mayAct = isOpen && (isOwn || rights.canManageRequests);

  // Sends what it can and reports the rest. Failure raises the change event as well as success,
  // because some files may already have been stored before the error.
  const attach = useAction(
    async (files: readonly File[]) => {
      // Example with a limit of 5: 3 files are attached, so room is 2. Of 4 acceptable files the
      // first 2 are sent and the limit is mentioned in the error.
      const room = RULES.most - attachments.length;
      const problems = files.map(RULES.problem).filter(Boolean);
      const fine = files.filter(file => !RULES.problem(file));
      // One after another, in the order chosen. If a call fails, the loop ends there: earlier
      // files stay attached and later ones aren't sent.
      for (const file of fine.slice(0, room)) await formRequestsService.attach(departmentId, _id, file);
      if (fine.length > room) problems.push(`A request holds ${RULES.most} files at most.`);
      // Thrown only after the good files have gone out, so one unsuitable file doesn't hold back
      // the others.
      if (problems.length > 0) throw new Error(problems.join(' '));
    },
    { done: 'Paper form added', onDone: raiseFormRequestsChanged, onFailed: raiseFormRequestsChanged },
  );
  const withdraw = useAction(() => formRequestsService.withdraw(departmentId, _id), {
    done: false,
    // The message goes to the screen, not the row, since the row may be gone from the list after
    // the reload.
    onDone: () => {
      onSaid('Request withdrawn.');
      raiseFormRequestsChanged();
    },
  });
  // Kept out of isBusy, so opening a file doesn't block adding or withdrawing.
  const openFile = useAction(
    (index: number) => formRequestsService.openDepartmentAttachment(departmentId, _id, index),
    { done: false },
  );
  const isBusy = attach.busy || withdraw.busy;
  const askToWithdraw = async () => {
    const isSure = await prompt.confirm({
      title: `Withdraw the request for “${title}”?`,
      confirmLabel: 'Withdraw',
      cancelLabel: 'Keep it',
    });
    // Nothing is sent unless the question was confirmed.
    if (isSure) void withdraw.run();
  };
  // Parts that don't apply are false or empty and are filtered out before joining, so no stray
  // dots appear. Routine urgency is the normal case and isn't mentioned.
  const facts = [
    `Asked by ${request.requestedByName || 'someone'}`,
    formatRequestTime(request.requestedAt),
    requestedPlace(request),
    urgency !== 'routine' && FORM_REQUEST_URGENCIES.label(urgency),
  ];
  const outcome = outcomeOf(request);
  return (
    <article className="fr-request" aria-label={title}>
      <header>
        <b>{title}</b>
        <FORM_REQUEST_STATUSES.Badge of={status} />
      </header>
      <small>{facts.filter(Boolean).join(' · ')}</small>
      <p>{purpose}</p>
      {fillerRoles.length > 0 && <p>Filled in by: {fillerRoles.join(', ')}</p>}
      {outcome && <p data-declined={status === 'declined' || undefined}>{outcome}</p>}
      {attachments.map(({ index = 0, name, size }) => (
        <UnstyledButton key={index} className="fr-file" onClick={() => void openFile.run(index)}>
          <IconPaperclip size={14} aria-hidden /> {name} <small>{formatFileSize(size)}</small>
        </UnstyledButton>
      ))}
      <ActionErrors of={[attach, withdraw, openFile]} />
      {mayAct && (
        <footer>
          {attachments.length < RULES.most && (
            <>
              <Button
                size="compact-sm"
                variant="default"
                disabled={isBusy}
                onClick={() => chooser.current?.click()}
              >
                Add paper form
              </Button>
              <input
                ref={chooser}
                type="file"
                hidden
                multiple
                accept={RULES.accept}
                aria-label={`Paper form for ${title}`}
                onChange={event => {
                  // Copied into an array before the input is cleared, because clearing the value
                  // also empties the input's file list.
                  const files = [...(event.currentTarget.files ?? [])];
                  // Browsers fire no change event when the same file is picked again, so the value
                  // is reset to let a failed file be tried once more.
                  event.currentTarget.value = '';
                  // Cancelling the file chooser can leave no files; then nothing is run.
                  if (files.length > 0) void attach.run(files);
                }}
              />
            </>
          )}
          {status === 'submitted' && (
            <Button
              size="compact-sm"
              variant="default"
              disabled={isBusy}
              onClick={() => void askToWithdraw()}
            >
              Withdraw
            </Button>
          )}
        </footer>
      )}
    </article>
  );
}
