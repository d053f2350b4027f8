/*
 * Asks whether a paper about cancer belongs to a registration that the patient already has, and
 * which one. The answer is kept in the instance itself as registryChoice and registryUpdateOf; the
 * component has no state and sends each answer as a change to that instance. The list of
 * registrations appears only for an update with more than one to choose from.
 */
import { NativeSelect, Radio, Stack, Text } from '@mantine/core';
import type { CancerRegistration, TemplateInstance } from '../../../services/documentReviewRecord';
import { registrationText } from '../../../services/reviewRules';
import { changeInstance } from '../../drafts/draftRules';
import type { ReviewActions } from './reviewActions';

interface RegistryQuestionProps {
  instance: TemplateInstance;
  registrations: readonly CancerRegistration[];
  locked: boolean;
  actions: ReviewActions;
}

/** A second paper about a registered cancer must not become a second cancer. */
export function RegistryQuestion({ instance, registrations, locked, actions }: RegistryQuestionProps) {
  const { instanceId, registryChoice, registryUpdateOf } = instance;
  // Merges the answer into the instance as it is when the change is applied, so keys that are not
  // named keep their values. Choosing "new" leaves registryUpdateOf as it was: whoever picks the
  // second registration, switches to "new" and then back to "update" finds the second one still
  // chosen.
  const answer = (change: Partial<TemplateInstance>) =>
    actions.change(changeInstance(instanceId, each => ({ ...each, ...change })));
  // Preselected when "update" is chosen and no registration was picked before. With a single
  // registration this is the whole answer, as no list is shown. It is undefined for an empty list,
  // hence the checks below.
  const [first] = registrations;
  const many = registrations.length > 1;
  const has = many ? `${registrations.length} cancer registrations` : 'a cancer registration';
  return (
    <div className="rv-question">
      <Radio.Group
        label={`⚠ This patient already has ${has}. Is this paper about the same cancer?`}
        value={registryChoice ?? ''}
        onChange={choice =>
          answer(
            choice === 'update'
              ? { registryChoice: 'update', registryUpdateOf: registryUpdateOf ?? first?.id }
              : { registryChoice: 'new' },
          )
        }
      >
        <Stack gap={6} mt={6}>
          <Radio
            value="update"
            disabled={locked}
            label="Same cancer — add it as an update (the original registration stays as it is)"
          />
          <Radio value="new" disabled={locked} label="A different cancer — register it as new" />
        </Stack>
      </Radio.Group>
      {registryChoice === 'update' && many && (
        <NativeSelect
          mt="xs"
          label="Which registration does this paper update?"
          disabled={locked}
          value={registryUpdateOf ?? ''}
          data={[
            { value: '', label: 'Choose the registration…' },
            ...registrations.map(each => ({ value: each.id, label: registrationText(each) })),
          ]}
          onChange={event => answer({ registryUpdateOf: event.currentTarget.value || undefined })}
        />
      )}
      {registryChoice === 'update' && !many && first && (
        <Text fz="sm" mt="xs">
          Update to: {registrationText(first)}
        </Text>
      )}
    </div>
  );
}
