/*
 * Asks for the place, the problem, its kind, its urgency and photos, and sends them as one
 * maintenance request. The place and description can be typed at once, while the settings with the
 * trades are still loading; the rest appears beneath them afterwards. The draft holds all values,
 * checks them, creates the request and then tells the parent before closing. Until maintenance has
 * gone live the form can be filled in, but saving ends in an error that says to phone.
 */
import { Alert, Autocomplete, Input, Textarea, TextInput } from '@mantine/core';
import { Below } from '#ui/data/Below';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { useIsServerAvailable } from '#ui/shell/usePresence';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, stillUploading } from './attached';
import { priorityHint } from './choices';
import { FileUploader } from './FileUploader';
import { placeNames } from './times';
import './files.css';

/**
 * The values go to the server as they are, and emergency is also what brings up the advice to
 * phone.
 */
export const MAINTENANCE_REQUEST_PRIORITIES = [
  { value: 'emergency', label: 'Emergency, patient safety now' },
  { value: 'urgent', label: 'Urgent, today' },
  { value: 'routine', label: 'Routine' },
];

/** Where it is, in one line. */
const locationOf = (department: string, exact: string): string =>
  [department, exact]
    .map(each => each.trim())
    .filter(Boolean)
    .join(', ');

/**
 * The form does not say itself that a request was sent: the parent hears it through onSent, and
 * can tell a sent request from one that waits on this computer.
 */
interface MaintenanceRequestFormProps {
  /** Those of the person; the first one is taken until they choose. */
  departments: readonly string[];
  reload: { reload: () => Promise<void> };
  onClose: () => void;
  onSent: (request: MaintenanceRequest) => void;
}

/** Somebody tells the workshop what is broken. */
export function MaintenanceRequestForm(props: MaintenanceRequestFormProps) {
  const { departments, reload, onClose, onSent } = props;
  // Brings the settings for trades, hints and the live date, and the places for the department
  // field.
  const start = useLoaded({ load: signal => maintenanceService.bootstrap(signal), every: 0 });
  const isOnline = useIsServerAvailable('ehr');
  // Both are undefined until the load is done, and stay so if it fails, so each use below has to
  // cope without them.
  const { settings, places } = start.data ?? {};
  // Closed only when the settings are there and have no live date. While they are unknown the form
  // counts as open, so that somebody offline can still save a request.
  const isClosed = settings !== undefined && !settings.liveAt;
  const draft = useDraft({
    first: {
      department: departments[0] ?? '',
      exact: '',
      description: '',
      trade: '',
      priority: 'routine',
      photos: [] as Attached[],
    },
    // Each line adds a key only where something is wrong. Department and exact place are judged
    // together: a department alone is enough, and the error stands at the exact place only when
    // both are blank. Photos still on their way hold the request back, as they have no key to send
    // yet.
    check: ({ department, exact, description, photos }) => ({
      ...(!locationOf(department, exact) && { exact: 'Where is it?' }),
      ...(!description.trim() && { description: 'What is wrong?' }),
      ...(stillUploading(photos) && { photos: stillUploading(photos) }),
    }),
    save: async ({ department, exact, description, trade, priority, photos }) => {
      // Thrown and not only shown above, because the settings may arrive after somebody has begun
      // to type. The draft keeps what was typed.
      if (isClosed) throw new Error('Maintenance has not started taking requests yet. Phone them for now.');
      // The department goes by itself and again as part of the location: Ward 3 and bed 4 become
      // "Ward 3, bed 4". An empty department or trade is sent as null. The last argument names the
      // request for people, cut to 60 characters.
      return maintenanceService.createRequest(
        {
          departmentName: department || null,
          location: locationOf(department, exact),
          description,
          trade: trade || null,
          priority,
          attachments: attachedBody(photos),
        },
        `Maintenance request: ${description.trim().slice(0, 60)}`,
      );
    },
    done: false,
    reload,
    // The parent is told first, since closing takes this form away.
    onDone: request => {
      onSent(request);
      onClose();
    },
  });
  // Department, priority and photos are not among the kept fields. An old emergency therefore does
  // not return unnoticed with the text.
  useKeptDraft('maintenance request', draft, ['exact', 'description', 'trade']);
  const { priority, photos, trade } = draft.values;
  // Empty names and repeats are dropped, so "ICU", "", "ICU" offer ICU once. If nothing is left,
  // all known places are offered. It is an Autocomplete, so another name can be typed as well.
  const offered = [...new Set(departments.filter(Boolean))];
  // The chip for an unknown kind needs a value of its own, while the draft keeps an empty string
  // for it; the two are exchanged where the chips read and write. The emergency advice depends on
  // the connection, because offline nobody is alerted and phoning is the only way.
  return (
    <FormDialog
      title="Request maintenance"
      sub="You get a number now and a notification at each stage."
      size={640}
      draft={draft}
      submit="Send request"
      onClose={onClose}
    >
      <div className="mt-form">
        {isClosed && (
          <Alert color="warning">
            Maintenance has not started taking requests in Velto yet. Phone them for now.
          </Alert>
        )}
        <div className="mt-row">
          <Autocomplete
            label="Department"
            data={offered.length > 0 ? offered : placeNames(places)}
            openOnFocus={false}
            {...draft.field('department')}
          />
          <TextInput
            label="Where exactly"
            placeholder="For example, resus bay, above bed 4"
            {...draft.field('exact')}
          />
        </div>
        <Textarea label="What is wrong" autosize minRows={3} withAsterisk {...draft.field('description')} />
        {/* The trades come a moment later, on a line or two. */}
        <Below of={[start]}>
          <div className="mt-form">
            <Input.Wrapper label="Kind of problem" labelElement="div">
              <ChoiceChips
                label="Kind of problem"
                size="sm"
                options={[
                  ...(settings?.trades ?? []).map(value => ({ value, label: value })),
                  { value: 'unsure', label: 'Not sure' },
                ]}
                value={trade || 'unsure'}
                onChange={next => draft.change({ trade: next === 'unsure' ? '' : next })}
              />
            </Input.Wrapper>
            <Input.Wrapper
              label="How urgent"
              description={priorityHint(settings, priority)}
              inputWrapperOrder={['label', 'input', 'description', 'error']}
              labelElement="div"
            >
              <ChoiceChips
                label="How urgent"
                size="sm"
                options={MAINTENANCE_REQUEST_PRIORITIES}
                value={priority}
                onChange={next => draft.change({ priority: next })}
              />
            </Input.Wrapper>
            {priority === 'emergency' && (
              <Alert color="critical">
                {isOnline ? (
                  'For an emergency, also phone Maintenance. Velto alerts the Maintenance Supervisor straight away.'
                ) : (
                  <b>There is no connection, so Velto alerts nobody. Phone Maintenance now.</b>
                )}
              </Alert>
            )}
            <FileUploader
              label="Photo"
              kind="photo"
              accept="image/*"
              button="Add photo"
              offline="Photos need a connection. Send the request without one, or add it when you are back online."
              files={photos}
              onChange={files => draft.change({ photos: files })}
              empty="Optional, helps the technician bring the right parts"
              error={draft.field('photos').error as string | undefined}
            />
          </div>
        </Below>
      </div>
    </FormDialog>
  );
}
