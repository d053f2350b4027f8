/*
 * Puts one operation on a patient's waiting list by way of a single draft. The catalogue feeds the
 * choices on screen, the check and the request body alike, so all three work from the same
 * procedures. The chosen procedure decides whether a side is asked for, and changing it empties
 * the side chosen before. The form knows neither the department nor the patient: it hands a
 * finished body to the caller's add and afterwards tells the caller first to refresh and then to
 * close.
 */
import { Button, Select, SimpleGrid, TextInput } from '@mantine/core';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { useDraft } from '#ui/dialogs/useDraft';
import { StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import { SURGERY_URGENCIES, URGENCY_HINTS } from './surgeryWords';
import { checkListing, EMPTY_LISTING, listingBody, type SurgeryCatalogue, sidesFor } from './waitlistRecords';

interface ListForSurgeryFormProps {
  catalogue: SurgeryCatalogue;
  /** Whose decision it is where nobody else is named. */
  assignedOfficerName?: string;
  /**
   * Gets the body alone, so the caller has to bind the department and the enrolment to it
   * beforehand.
   */
  add: (body: object) => Promise<unknown>;
  onClose: () => void;
  onListed: () => void;
}

/** Puts somebody on the waiting list for an operation. Side and urgency are never guessed. */
export function ListForSurgeryForm(props: ListForSurgeryFormProps) {
  const { catalogue, assignedOfficerName, add, onClose, onListed } = props;
  const draft = useDraft({
    first: EMPTY_LISTING,
    check: form => checkListing(form, catalogue),
    save: form => add(listingBody(form, catalogue)),
    done: 'Listed for surgery.',
    // The caller hears of the new entry before onClose lets it take this form off the screen.
    onDone: () => {
      onListed();
      onClose();
    },
  });
  // While decidedBy is empty the form shows who counts by default: the assigned officer where one
  // is named, otherwise the person entering it. Picking a colleague stores userId and name, and
  // "Change" sets it back to null.
  const { values, change } = draft;
  // Undefined until a listed code is chosen. The side field is tested with "!== false", so an
  // undefined procedure still shows it, and only a procedure whose hasSides is exactly false hides
  // it.
  const procedure = catalogue.procedures.find(({ code }) => code === values.procedure);
  const hint = URGENCY_HINTS[values.urgency];
  return (
    <PageCard title="List for surgery">
      <InlineForm draft={draft} submit="Add to waiting list" onClose={onClose}>
        <SimpleGrid cols={3} spacing="sm" mb="sm">
          <Select
            label="Procedure"
            placeholder="Choose a procedure…"
            searchable
            data={catalogue.procedures.map(({ code, label }) => ({ value: code, label }))}
            {...choiceOf(draft, 'procedure')}
            // Another operation may be on another side.
            onChange={next => change({ procedure: next ?? '', side: '' })}
          />
          {values.procedure === 'other' && (
            <TextInput label="Name the procedure" {...draft.field('procedureOther')} />
          )}
          {procedure?.hasSides !== false && (
            <Select
              label="Side"
              placeholder="Choose"
              data={sidesFor(procedure)}
              {...choiceOf(draft, 'side')}
            />
          )}
          <Select
            label={hint ? `Urgency — ${hint}` : 'Urgency'}
            placeholder="Choose"
            data={SURGERY_URGENCIES.options.map(({ value, label }) => {
              // Compared with undefined and not just for truth, so a target of 0 would still be
              // shown. With 14 the option reads as its label followed by "— within 14 days";
              // without a target the label stands alone.
              const days = catalogue.targets[value];
              return { value, label: days === undefined ? label : `${label} — within ${days} days` };
            })}
            {...choiceOf(draft, 'urgency')}
          />
        </SimpleGrid>
        <TextInput
          label="Indication (why this operation)"
          placeholder="e.g. obstructed inguinal hernia"
          mb="sm"
          {...draft.field('indication')}
        />
        <fieldset className="sw-decided">
          <legend>
            Decided by <small>— the surgeon whose decision this is</small>
          </legend>
          {values.decidedBy ? (
            <p>
              <b>{values.decidedBy.name}</b>{' '}
              <Button size="compact-xs" variant="subtle" onClick={() => change({ decidedBy: null })}>
                Change
              </Button>
            </p>
          ) : (
            <>
              <p>
                {assignedOfficerName
                  ? `Defaults to ${assignedOfficerName}, this patient’s doctor.`
                  : 'Defaults to you — change it if you are entering another clinician’s decision.'}
              </p>
              <StaffUserPicker
                placeholder="Record another clinician’s decision"
                onPick={({ userId, name }) => change({ decidedBy: { userId, name } })}
              />
            </>
          )}
        </fieldset>
      </InlineForm>
    </PageCard>
  );
}
