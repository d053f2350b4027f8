/*
 * Collects a request for catering in a dialog and sends it to the kitchen. useDraft holds the
 * values, starting from firstRequest; checkRequest judges them, and requestBody shapes them for
 * cateringService. Most inputs get their value and error by spreading `draft.field`, while the
 * chips for what is needed are wired by hand. While the kitchen is closed the form can still be
 * opened, but not sent.
 */
import { Alert, Autocomplete, Chip, Group, Text, TextInput } from '@mantine/core';
import { facilityNow } from '#core/display/facilityTime';
import { today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import { cateringService } from '../services/cateringService';
import { CATERING_NEEDS } from '../vocabulary';
import { isKitchenClosed, useKitchenStart } from './kitchen';
import { checkRequest, firstRequest, requestBody } from './requestForm';
import '../meals.css';

interface CateringRequestFormProps {
  departments: readonly string[];
  /**
   * More names to suggest, after the departments; both Autocomplete fields offer them.
   */
  others: readonly string[];
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * Used twice: as the warning above the fields and as the error when somebody sends anyway.
 */
const CLOSED = 'The kitchen does not take requests in Velto yet. Phone it for now.';

/** Asks the kitchen for meals or refreshments for an occasion. */
export function CateringRequestForm({ departments, others, reload, onClose }: CateringRequestFormProps) {
  const isClosed = isKitchenClosed(useKitchenStart().data);
  // The first of `departments` is filled in at the start; with an empty list the field starts
  // blank.
  const draft = useDraft({
    first: firstRequest(departments[0] ?? '', today()),
    // Measured against the facility's clock, read anew at each check, so a form left open is
    // judged by the time it is then.
    check: request => checkRequest(request, facilityNow()),
    save: async request => {
      // The warning alone does not stop anybody from sending, so saving refuses here, before the
      // service is called.
      if (isClosed) throw new Error(CLOSED);
      return cateringService.createRequest(requestBody(request));
    },
    // Without a number the sentence would have two spaces after "Request"; they are made one,
    // which gives "Request sent to catering."
    done: ({ number }) => `Request ${number} sent to catering.`.replace('  ', ' '),
    reload,
    onDone: onClose,
  });
  const { needs } = draft.values;
  // A name may stand in both lists, and Mantine's Autocomplete does not accept the same option
  // twice. The Set keeps the first, so departments stay in front.
  const names = [...new Set([...departments, ...others])];
  // Takes the need out if it is there and otherwise adds it at the end, each time as a new list.
  // After Lunch and then Drinks, pressing Lunch again leaves only Drinks.
  const toggle = (need: string) =>
    draft.change({ needs: needs.includes(need) ? needs.filter(each => each !== need) : [...needs, need] });
  // A group of chips has no error property to spread into, so the message is drawn beneath them
  // and `data-problem` marks the block.
  const wrongNeeds = draft.field('needs').error;
  return (
    <FormDialog title="Request catering" size={640} draft={draft} submit="Send request" onClose={onClose}>
      {isClosed && (
        <Alert color="warning" mb="sm">
          {CLOSED}
        </Alert>
      )}
      <div className="ml-two">
        <Autocomplete
          label="Department"
          data={names}
          openOnFocus={false}
          withAsterisk
          {...draft.field('department')}
        />
        <TextInput
          label="Occasion"
          placeholder="For example, staff farewell"
          maxLength={160}
          withAsterisk
          {...draft.field('occasion')}
        />
        <DateInput label="Date" min={today()} max="" {...draft.field('date')} />
        <TimeInput label="Time" {...draft.field('time')} />
        <NumberField label="People" min={1} decimals={0} withAsterisk {...draft.field('people')} />
        <TextInput
          label="Where"
          placeholder="For example, nursing conference room"
          maxLength={160}
          {...draft.field('location')}
        />
      </div>
      <div className="ml-fields">
        <div data-problem={wrongNeeds ? true : undefined}>
          <div className="ml-label">What you need</div>
          <Group gap={6} role="group" aria-label="What you need">
            {CATERING_NEEDS.map(need => (
              <Chip key={need} size="sm" checked={needs.includes(need)} onChange={() => toggle(need)}>
                {need}
              </Chip>
            ))}
          </Group>
          {wrongNeeds && <p className="ml-wrong">{wrongNeeds}</p>}
        </div>
        <TextInput
          label="Dietary needs and allergies"
          placeholder="For example, 3 vegetarian, 1 peanut allergy"
          maxLength={300}
          {...draft.field('dietaryNotes')}
        />
        <Autocomplete label="Charge to" data={names} {...draft.field('chargeTo')} />
        <TextInput
          label="Notes"
          placeholder="Anything catering should know"
          maxLength={500}
          {...draft.field('notes')}
        />
        <Text size="sm" c="gray.7">
          The Catering Supervisor accepts or declines in Velto. You get a notification either way.
        </Text>
      </div>
    </FormDialog>
  );
}
