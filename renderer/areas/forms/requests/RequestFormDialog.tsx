/*
 * Shows the dialog in which a department asks for a form, and sends what was entered. The fields
 * live in a draft from `useDraft`: `field` binds an input to its value, `change` replaces values,
 * and `check`, `save` and `onDone` deal with sending. Picked files pass through `heldFiles` before
 * they enter the draft, and `requestOf` turns the draft into the body that is sent. Saving creates
 * the request first, because each file is attached under the new request's id. Files that fail do
 * not undo the request; they are handed to `onCreated` with the reasons.
 */
import { Button, Chip, Group, Input, Select, Textarea, TextInput } from '@mantine/core';
import { IconPaperclip } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { ENROLMENT_RECORD_TABS } from '#areas/departments/vocabulary';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { customFormsErrorText } from '../services/customFormsService';
import { TOUCHPOINTS_WITHOUT_SCREEN } from '../services/formPlaces';
import {
  FORM_REQUEST_FILLER_ROLES,
  type FormRequest,
  formatFileSize,
  formRequestsService,
  type NewFormRequest,
  type RequestedPlace,
  FORM_REQUEST_ATTACHMENT_RULES as RULES,
  raiseFormRequestsChanged,
} from '../services/formRequestsService';
import { URGENCY_CHOICES } from './requestWords';
import './requests.css';

interface RequestFormDialogProps {
  departmentId: string;
  /**
   * Without a name the subtitle simply leaves out the "for …" part.
   */
  departmentName?: string;
  /** The places that the department may ask for. */
  touchpoints: readonly RequestedPlace[];
  onClose: () => void;
  /** Gets the request, and the files that could not be attached, with why. */
  onCreated: (request: FormRequest, failed: readonly string[]) => void;
}

/**
 * The starting place, the place offered when the caller passes none, and the one place for which a
 * tab is asked and sent. All three must stay the same code.
 */
const WORKSPACE = 'department.workspace';
/**
 * The starting values of the draft, and through `typeof EMPTY` also its type. The casts on the two
 * lists are needed, since a bare empty list would not accept strings or files. The lists are
 * shared by every opening of the dialog, so replace them through `change` and never push into
 * them.
 */
const EMPTY = {
  title: '',
  purpose: '',
  touchpoint: WORKSPACE,
  workspaceTab: 'specialty',
  urgency: 'routine',
  fillerRoles: [] as string[],
  files: [] as File[],
};

/** The files that can be attached beside those that are held, and what is wrong with the others. */
function heldFiles(held: readonly File[], picked: readonly File[]): { files: File[]; problem: string } {
  // One entry per picked file, in the same order, so that the index in the next step finds the
  // problem of the right file. An empty entry means that the file is fine.
  const problems = picked.map(RULES.problem);
  const fine = picked.filter((_, place) => !problems[place]);
  // Files already held come first, so when there are too many it is the newly picked ones at the
  // end that drop out.
  const files = [...held, ...fine].slice(0, RULES.most);
  // Counted before the cut, since the cut list can never be too long. If the limit were 5, with 4
  // held and 3 fine ones picked, 7 is over 5: one new file is kept and two are dropped.
  const isFull = held.length + fine.length > RULES.most;
  // Only one message is shown: the limit goes before the problem of a single file, and among those
  // the last one found wins. It is empty when every picked file was taken.
  return {
    files,
    problem: isFull ? `You can attach ${RULES.most} files at most.` : (problems.findLast(Boolean) ?? ''),
  };
}

/**
 * Spreading an empty text or `false` adds no key. With "Not sure" chosen the touchpoint is '', so
 * neither `touchpoint` nor `workspaceTab` is sent. The draft keeps its tab while another place is
 * chosen and the tab field is hidden, so the tab has to be held back here.
 */
const requestOf = (form: typeof EMPTY): NewFormRequest => ({
  title: form.title.trim(),
  purpose: form.purpose.trim(),
  ...(form.touchpoint && { touchpoint: form.touchpoint }),
  ...(form.touchpoint === WORKSPACE && { workspaceTab: form.workspaceTab }),
  fillerRoles: form.fillerRoles,
  urgency: form.urgency,
});

/** A department asks the facility's form builders for a form. */
export function RequestFormDialog(props: RequestFormDialogProps) {
  const { departmentId, departmentName, touchpoints, onClose, onCreated } = props;
  // Concerns the picked files only; the messages for title and purpose come from the draft's
  // `check`.
  const [problem, setProblem] = useState('');
  // The file input is hidden, and the "Choose files…" button opens it through this ref.
  const chooser = useRef<HTMLInputElement>(null);
  const draft = useDraft({
    first: EMPTY,
    // Lengths are measured after trimming, as `requestOf` trims too: " ab " counts as 2 and is
    // turned down, while a purpose of exactly 10 characters passes. An empty object means that
    // nothing is wrong.
    check: ({ title, purpose }) => ({
      ...(title.trim().length < 3 && { title: 'At least 3 characters' }),
      ...(purpose.trim().length < 10 && { purpose: 'At least 10 characters' }),
    }),
    // If `create` fails, the save fails and no file is sent. Once it has succeeded, a failing file
    // is caught and noted instead, because a rejection here would report a failed save for a
    // request that already exists.
    save: async form => {
      const request = await formRequestsService.create(departmentId, requestOf(form));
      const failed: string[] = [];
      // Of two at once the server would number one wrongly.
      for (const file of form.files)
        await formRequestsService
          .attach(departmentId, request._id, file)
          .catch((error: unknown) => failed.push(`${file.name}: ${customFormsErrorText(error)}`));
      return { request, failed };
    },
    done: false,
    onDone: ({ request, failed }) => {
      raiseFormRequestsChanged();
      onCreated(request, failed);
    },
  });
  const { values, field, change } = draft;
  // The fallback holds the draft's starting touchpoint, so the select still has an option for its
  // initial value.
  const places =
    touchpoints.length > 0
      ? touchpoints
      : [{ code: WORKSPACE, label: 'Department workspace', onScreen: true }];
  // Takes any iterable, since the input gives a `FileList`, or an empty list where it has none.
  // The spread copies the files at once, before the input is cleared.
  const pick = (picked: Iterable<File>) => {
    const next = heldFiles(values.files, [...picked]);
    change({ files: next.files });
    // Set after every pick, also to an empty text, so a pick without problems clears the message
    // of an earlier one.
    setProblem(next.problem);
  };
  return (
    <FormDialog
      title="Request a form"
      sub={`Ask your facility's form builders for a form${departmentName ? ` for ${departmentName}` : ''}. They'll build it and let you know when it's live.`}
      size={600}
      draft={draft}
      submit={draft.busy ? 'Sending…' : 'Send request'}
      onClose={onClose}
    >
      <TextInput
        label="Form name"
        placeholder="e.g. STI clinic intake"
        data-autofocus
        withAsterisk
        maxLength={160}
        mb="sm"
        {...field('title')}
      />
      <Textarea
        label="What is it for, and what should it capture?"
        placeholder="Who it's for, when it's filled in, the questions it needs…"
        withAsterisk
        rows={5}
        maxLength={2000}
        mb="sm"
        {...field('purpose')}
      />
      <Select
        label="Where should it appear?"
        allowDeselect={false}
        mb="sm"
        data={[
          { value: '', label: 'Not sure: let the form builder choose' },
          ...places.map(({ code, label, onScreen }) => ({
            value: code,
            label: `${label}${!onScreen || TOUCHPOINTS_WITHOUT_SCREEN.has(code) ? ' (no screen yet)' : ''}`,
          })),
        ]}
        {...field('touchpoint')}
      />
      <Group grow mb="sm" align="start">
        {values.touchpoint === WORKSPACE && (
          <Select
            label="On which tab?"
            allowDeselect={false}
            data={ENROLMENT_RECORD_TABS.options}
            {...field('workspaceTab')}
          />
        )}
        <Select label="How soon?" allowDeselect={false} data={URGENCY_CHOICES} {...field('urgency')} />
      </Group>
      <Input.Wrapper label="Who fills it in?" mb="sm" labelElement="div">
        <Chip.Group multiple value={values.fillerRoles} onChange={fillerRoles => change({ fillerRoles })}>
          <Group gap="xs">
            {FORM_REQUEST_FILLER_ROLES.map(role => (
              <Chip key={role} size="xs" value={role}>
                {role}
              </Chip>
            ))}
          </Group>
        </Chip.Group>
      </Input.Wrapper>
      <Input.Wrapper
        label="Paper form (optional)"
        labelElement="div"
        description="A photo or PDF of the form you use now helps the builders, and can be read straight into a first draft."
        error={problem}
      >
        <ul className="fr-held">
          {values.files.map((file, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same file may stand there twice
            <li key={place}>
              {file.name} <small>{formatFileSize(file.size)}</small>
              <Button
                size="compact-xs"
                variant="subtle"
                aria-label={`Remove ${file.name}`}
                onClick={() => change({ files: values.files.filter((_, at) => at !== place) })}
              >
                Remove
              </Button>
            </li>
          ))}
        </ul>
        <Button
          size="xs"
          variant="default"
          leftSection={<IconPaperclip size={14} />}
          disabled={values.files.length >= RULES.most}
          onClick={() => chooser.current?.click()}
        >
          Choose files…
        </Button>
        <input
          ref={chooser}
          type="file"
          hidden
          multiple
          accept={RULES.accept}
          aria-label="Paper form"
          onChange={event => {
            pick(event.currentTarget.files ?? []);
            // Choosing the same file again fires no change event while the input still holds it,
            // so a removed file could not be picked anew. This must come after `pick`, because
            // clearing the input also empties its file list.
            event.currentTarget.value = '';
          }}
        />
      </Input.Wrapper>
    </FormDialog>
  );
}
