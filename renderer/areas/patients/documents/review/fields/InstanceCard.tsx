/*
 * Draws the card for one thing read from the paper: a head with the tick that keeps it, notes
 * about the record, and a body with its fields. What to show is worked out in each render from the
 * server's answer and the instance; the card holds no state. The tick and the fields send their
 * changes through actions, and the changed instance comes back as a prop. InstanceBody decides
 * whether there are fields to fill in or a single sentence instead.
 */
import { Alert, Checkbox, Text } from '@mantine/core';
import { memo } from 'react';
import { Tag } from '#ui/badges/Tag';
import type { ReviewDocument, TemplateInstance } from '../../../services/documentReviewRecord';
import {
  checkOf,
  pagesOf,
  patientFieldsFor,
  registrationsFor,
  sectionsOf,
  templateFor,
} from '../../../services/reviewRules';
import { isNoKnownAllergies } from '../../../services/templateRules';
import { changeInstance } from '../../drafts/draftRules';
import { Pictogram } from '../Pictogram';
import { RegistryQuestion } from './RegistryQuestion';
import { ReviewField } from './ReviewField';
import type { ReviewActions } from './reviewActions';

/**
 * Shown only on a card that is kept and for which patientFieldsFor finds fields to compare.
 */
const REGISTERED =
  'This patient is already registered. Values from the system are locked; values from the document can be edited. Where the two differ, the system value is kept — correct the document value if it was misread.';

interface InstanceCardProps {
  server: ReviewDocument;
  instance: TemplateInstance;
  locked: boolean;
  actions: ReviewActions;
}

/** One thing read from the paper: a set of vital signs, an allergy, the patient's details. */
export const InstanceCard = memo(function InstanceCard(props: InstanceCardProps) {
  const { server, instance, locked, actions } = props;
  // An instance without the flag counts as not kept: its tick is empty and its fields stay hidden.
  const { instanceId, templateCode, included = false } = instance;
  const template = templateFor(server, instance);
  const { problems } = checkOf(server, instance);
  // A text stored for this very instance. It puts the tag in the head and, passed on as note,
  // replaces the fields in the body. The rule below is stored by template code instead, so cards
  // of the same template share it.
  const repeat = server.onRecord?.repeats?.[instanceId];
  const rule = server.repeatRules?.[templateCode];
  const patientFields = patientFieldsFor(template, server.onRecord);
  const registrations = registrationsFor(server, instance);
  // Without a template the code stands in as the title, so the card can still be recognised and
  // unticked.
  const name = template?.name ?? templateCode;

  return (
    <section className="rv-card" aria-label={name} data-kept={included || undefined}>
      <header className="rv-card-head">
        <Checkbox
          label={name}
          title="Keep this"
          checked={included}
          disabled={locked}
          onChange={event => {
            // Read before the change is built, because the function passed to changeInstance must
            // not depend on the event, whose currentTarget is only set while it is being handled.
            const { checked } = event.currentTarget;
            actions.change(changeInstance(instanceId, each => ({ ...each, included: checked })));
          }}
        />
        <Text fz="xs" c="dimmed">
          page {pagesOf(instance).join(', ') || '?'}
        </Text>
        {problems.length > 0 && <Tag color="warning">{problems.length} to fix</Tag>}
        {repeat && <Tag color="info">Already on record</Tag>}
      </header>
      {rule && (
        <Text fz="xs" c="dimmed">
          {rule}
        </Text>
      )}
      {patientFields && included && (
        <Text fz="xs" c="gray.7" className="rv-hint">
          {REGISTERED}
        </Text>
      )}
      {included && registrations.length > 0 && (
        <RegistryQuestion
          instance={instance}
          registrations={registrations}
          locked={locked}
          actions={actions}
        />
      )}
      <InstanceBody {...props} note={repeat} />
    </section>
  );
});

/**
 * The order of the cases matters. A repeat, a "no known allergies" line and a missing template
 * each show their sentence whether or not the card is kept; only after them does an unticked card
 * show nothing.
 */
function InstanceBody(props: InstanceCardProps & { note?: string }) {
  const { server, instance, locked, actions, note } = props;
  const template = templateFor(server, instance);
  // The problems of single fields go to their inputs. From the general list only those that start
  // with "Fill at least one of" appear below the sections, so a change to that wording in the
  // check would hide them here.
  const { fieldProblems, problems } = checkOf(server, instance);
  if (note) {
    return (
      <Text fz="sm">
        <Pictogram of="🔁" /> {note}. It will not be saved again.
      </Text>
    );
  }
  if (template && isNoKnownAllergies(instance))
    return <Text fz="sm">“No known allergies” — nothing will be saved for this line.</Text>;
  if (!template) return <Text fz="sm">This template is not available on this device.</Text>;
  if (!instance.included) return null;

  // The rows follow the template, not what was read: a field that was not found gets an input
  // without a reading, and a code that the template lacks is not shown. If a code comes twice, the
  // later one wins.
  const read = new Map(instance.fields.map(field => [field.code, field]));
  // When this is set, each field gets its entry or NOT_ON_RECORD, so ReviewField can tell
  // "registered, but nothing on record" from "no record to compare with".
  const patientFields = patientFieldsFor(template, server.onRecord);
  // The title of a lone section is hidden from view.
  const sections = sectionsOf(template);
  return (
    <>
      {sections.map(({ title, fields }) => (
        <fieldset key={title} className="rv-fields">
          <legend hidden={sections.length === 1}>{title}</legend>
          {fields.map(field => (
            <ReviewField
              key={field.code}
              instanceId={instance.instanceId}
              field={field}
              read={read.get(field.code)}
              besideRecord={patientFields && (patientFields[field.code] ?? NOT_ON_RECORD)}
              problem={fieldProblems[field.code]}
              locked={locked}
              actions={actions}
            />
          ))}
        </fieldset>
      ))}
      {problems
        .filter(problem => problem.startsWith('Fill at least one of'))
        .map(problem => (
          <Alert key={problem} color="yellow" p="xs">
            {problem}
          </Alert>
        ))}
    </>
  );
}

/**
 * One shared object rather than a new {} in each render: ReviewField is memoised and compares
 * props by identity, so a new object would redraw these fields every time.
 */
const NOT_ON_RECORD = {};
