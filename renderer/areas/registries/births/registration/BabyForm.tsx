/*
 * Registers one baby of a delivery, or changes a registration when `birth` is given. The draft
 * starts from `begin`, is checked on the way to saving, and then goes either to changeBirth or,
 * after up to three questions, to registerBaby; onDone tells the caller which of the two it was.
 * For twins and more, `order` and `babies` say where in the delivery this baby stands, and the
 * list at the side is drawn from them. Typing for a new baby is kept outside the dialog and comes
 * back through `begun`.
 */
import { Autocomplete, Button, Checkbox, Select, Textarea, TextInput } from '@mantine/core';
import { IconCircleCheckFilled } from '@tabler/icons-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { nicuAdmissionBlocker } from '#areas/inpatient/services/nicuRules';
import { NicuBedField, useNicuCapacity } from '#areas/inpatient/shared/newborn';
import { findClinicians } from '#areas/patients/shared/care-team/findClinicians';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { askAboutBirthWeight } from '#core/clinical/growth';
import { birthDayText } from '#core/clinical/pregnancy';
import { counted } from '#core/display/counts';
import { facilityClockNote } from '#core/display/facilityTime';
import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrentUser, getFacilityName } from '#core/session/sessionStore';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { useKeptTyping } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { TimeInput } from '#ui/inputs/TimeInput';
import type { Birth } from '../../services/birth';
import { registryService } from '../../services/registryService';
import {
  BACK_DATE_REASONS,
  BIRTH_OUTCOMES,
  DELIVERY_MODES,
  NEWBORN_COMPLICATIONS,
  SEXES,
  STILLBIRTH_TYPES,
} from '../../vocabulary';
import type { BirthByOperation, BirthDesk } from '../birthDesks';
import { BirthVaccinesPicker } from './BirthVaccinesPicker';
import { type BegunBirth, placeOfBegun } from './begunBirth';
import {
  BIRTH_FORM_RULES,
  type BirthForm,
  bornText,
  checkBirth,
  doubtAboutMother,
  doubtAboutOrder,
  formOfBirth,
  isLate,
  type KnownOfMother,
  LEAST_WEEKS,
  momentOf,
  recordedWeeks,
  weeksQuestion,
} from './birthForm';
import { BLOOD_GROUPS } from './bloodGroups';
import { findApprovers, findAttendants } from './findApprovers';
import { findMothers } from './findMothers';
import { changeBirth, isNewHere, type RegisteredBaby, registerBaby } from './registerBirth';
import './birth-form.css';

interface BabyFormProps {
  desk: BirthDesk;
  title: ReactNode;
  /**
   * Her name and what is known of her go into the question whether this is the right record, and
   * her pregnancy gives the weeks that the typed ones are compared with.
   */
  mother: KnownOfMother & { id: string; name: string; lastName: string; bloodGroup: string };
  birth?: Birth;
  operation?: BirthByOperation;
  begin: BirthForm;
  /** What stood there when the session of whoever typed it ended. */
  begun?: Partial<BirthForm>;
  /**
   * Counted from 1. It can be more than `babies.length + 1`, when a colleague has registered the
   * earlier ones.
   */
  order: number;
  groupId: string;
  /** Those of this delivery that are registered already. */
  babies: readonly RegisteredBaby[];
  /** As long as none is: a colleague may have registered the first. */
  onOrder?: (order: number) => void;
  onRegistered: (baby: RegisteredBaby) => void;
  /**
   * Called after a change in place of onRegistered, with the blood group that changeBirth gave
   * back, if there was one.
   */
  onChanged: (bloodGroup?: string) => void;
  /** Leads to making a newborn ward; left out for whoever may not. */
  onSetupWard?: () => void;
  onClose: () => void;
}

/**
 * Made once for the module, so the search field gets the same function at every render.
 */
const findNurses = findClinicians('Nurse');

const PLACES = ['Labour Ward', 'Maternity Ward', 'Operating Theatre', 'Home', 'In transit (ambulance)'];
/**
 * Read at each call, since the name of the facility comes from the session. The Set drops it where
 * it equals one of the fixed places, and an absent name is filtered out. These are suggestions
 * only: the field takes free text.
 */
const placeOfBirthSuggestions = (): string[] => [
  ...new Set([getFacilityName() ?? '', ...PLACES, 'Another facility'].filter(Boolean)),
];
const COUNTS = [
  { value: 1, label: 'One' },
  { value: 2, label: 'Twins' },
  { value: 3, label: 'Triplets' },
  { value: 4, label: 'Four' },
];

/**
 * Where the answer is no, save throws and nothing is sent.
 */
const isThis = (name: string, doubt: string): Promise<boolean> =>
  askPerson({
    title: `Is this ${name}?`,
    message: doubt,
    confirmLabel: 'Register it anyway',
    cancelLabel: 'Look again',
  });

/** The findings of one baby, beside what the whole delivery has in common. */
export function BabyForm(props: BabyFormProps) {
  const { desk, title, mother, birth, operation, begin, order, groupId, babies } = props;
  const rules = BIRTH_FORM_RULES[desk];
  // True just for the first baby entered here. Only then is the mother questioned and her last
  // birth shown; for the next baby that has been settled.
  const isNewDelivery = !birth && babies.length === 0;
  // The registration as it was when the dialog opened, and undefined for a new baby. The checks
  // use it to tell what was already there from what is typed now: a baby that is in the newborn
  // unit already needs no free cot, for example.
  const before = birth && begin;
  // The id may come under either name. It is '' when nobody is signed in.
  const userId = getCurrentUser()?._id ?? getCurrentUser()?.id ?? '';
  const delivery = { desk, motherId: mother.id, motherName: mother.name, order, groupId, userId, operation };
  // The flag is false only for a recorded stillbirth. It is true for a new baby as well, whose
  // outcome may still be open.
  const { capacity, loading, reload } = useNicuCapacity(!birth?.isStillbirth);
  const clockNote = facilityClockNote(useRosterZone()) || undefined;

  const draft = useDraft({
    first: begin,
    // The cot is checked on top of the rules in checkBirth, and its result stands in for theirs at
    // nicuBedId because it is spread later. It applies only to a live birth that is being admitted
    // now; else `false` is spread, which adds nothing.
    check: form => ({
      ...checkBirth(form, desk, before, userId),
      ...(form.admitToNicu &&
        !before?.admitToNicu &&
        form.outcome === 'live_birth' && {
          nicuBedId: nicuAdmissionBlocker(capacity, momentOf(form), form.gestationalAgeWeeks),
        }),
    }),
    // `known` is the state that a change is measured against, and is what the dialog began with
    // unless the draft hands over another. Each doubt below ends the saving by throwing, so it
    // must come before registerBaby, or the baby would be registered while the message says that
    // nothing was.
    save: async (form, known = begin) => {
      // A change skips the questions below. Its result has no `baby`, which is how onDone knows it
      // from a registration.
      if (birth) return { bloodGroup: await changeBirth(birth, { before: known, after: form, delivery }) };
      const doubt = isNewDelivery && doubtAboutMother(mother, form);
      if (doubt && !(await isThis(mother.name, doubt)))
        throw new Error('Nothing was registered. Check whose record this is, and the date of birth.');
      // Compared with the baby registered here just before, so that twins typed in the wrong order
      // are noticed. For the first one there is no such form.
      const disorder = doubtAboutOrder(form, babies.at(-1)?.form);
      if (disorder && !(await isThis(`baby ${order}`, disorder)))
        throw new Error('Nothing was registered. Check the time of birth.');
      // The last gate before anything is written.
      if (!(await isNewHere(form, mother)))
        throw new Error('Nothing was registered. This child may have a record already.');
      // joinsOthers marks a delivery that somebody else began. With order 3 and no babies here it
      // is true; once baby 3 is registered, `babies` has one entry and it is false for baby 4.
      return {
        baby: await registerBaby(form, { ...delivery, joinsOthers: order > 1 && babies.length === 0 }),
      };
    },
    meanwhile: birth && {
      onlyClashes: true,
      // Reads the registration again, from the service method for its kind, and brings it into the
      // shape of the form so that the two can be compared field by field. The method is called
      // apart from registryService, so neither of the two may rely on `this`. Date and time are
      // named as one part, since together they make one moment.
      read: async () =>
        formOfBirth(
          await (birth.isStillbirth ? registryService.getStillbirth : registryService.getBirth)(birth._id),
        ),
      parts: [{ label: 'Date and time of birth', fields: ['birthDate', 'birthTime'] }],
    },
    done: birth ? 'Registration changed' : ({ baby }) => `${nameOf(baby!)} registered`,
    failed: 'Failed to register birth.',
    // Somebody may have taken the cot.
    onFailed: error => {
      // Only a conflict can mean that the cot has gone; after other failures the choice stays.
      if (statusOf(error) !== 409) return;
      // Not waited for: the list of free cots renews itself while the message is already there.
      // The chosen cot is cleared only if the message has "bed" as a word, so a conflict about
      // something else doesn't cost the user the choice.
      void reload();
      // The form must not go on promising it.
      if (/\bbed\b/i.test(apiErrorMessage(error))) draft.change({ nicuBedId: '' });
    },
    // A registration brings a baby, a change doesn't.
    onDone: ({ baby, bloodGroup }) => (baby ? props.onRegistered(baby) : props.onChanged(bloodGroup)),
  });
  const { values, change, field } = draft;
  // Somebody else may lie in that cot by then.
  const { nicuBedId, ...typed } = values;
  // Enough to open this form again at the same baby: the mother, the operation, the place in the
  // delivery and the typed fields.
  const kept: BegunBirth = {
    mother: { _id: mother.id, name: mother.name },
    operation,
    order,
    form: typed,
  };
  // A new baby is kept under its mother, a change would be under the birth. Only unsaved typing
  // for a new baby is handed over; in the other cases it is undefined.
  useKeptTyping(
    birth ? `birth ${birth._id}` : placeOfBegun(mother.id),
    !birth && draft.unsaved ? kept : undefined,
    draft,
  );
  // The ref holds on to the function of the first render, and the effect runs it once after
  // mounting. If it ran again on a later render, it would write the old typing over what has been
  // entered since.
  const restore = useRef(() => props.begun && change(props.begun));
  useEffect(() => void restore.current(), []);
  const errorOf = (name: keyof BirthForm) => field(name).error as string | undefined;
  // The form keeps '' for a choice that is not made, while the control wants null, so it is
  // translated both ways.
  const choice = (name: 'outcome' | 'sex' | 'stillbirthType') => ({
    value: values[name] || null,
    onChange: (value: string | null) => change({ [name]: value ?? '' }),
    error: errorOf(name),
  });
  /** A registration that is changed was compared when it was made. */
  const recorded = birth ? undefined : recordedWeeks(mother.pregnancy, values.birthDate);
  // Until the number of babies is answered, the form speaks of one.
  const count = values.babies ?? 1;
  // This and isLive are not opposites: before an outcome is chosen both are false. Fields under
  // `!isStill`, such as the Apgar scores, therefore show from the start, while those under
  // `isLive`, such as the blood group and the vaccines, wait for the choice.
  const isStill = values.outcome === 'stillbirth';
  const isLive = values.outcome === 'live_birth';
  // Opens the part that asks why it is registered late, though not for a stillbirth.
  const late = isLate(values, before);
  const name = count > 1 ? `Baby ${order}` : 'The baby';

  // Where a Select takes its props from `field`, its `value` has to come after them, or the '' of
  // the form would replace the null that stands for no choice. A weight is questioned only when it
  // differs from the recorded one: 3200 left alone passes without a word, 2300 typed over it is
  // looked at against the weeks. The weeks from the antenatal record can be put in with one click
  // only from LEAST_WEEKS on.
  return (
    <Dialog
      title={title}
      size={1080}
      onClose={props.onClose}
      onSubmit={draft.submit}
      onLeave={draft.leave}
      busy={draft.busy}
      foot={leave => (
        <>
          <Summary of={values} name={name} isNew={!birth} />
          <Button variant="default" onClick={leave} disabled={draft.busy}>
            {babies.length > 0 ? 'Stop here' : 'Cancel'}
          </Button>
          <Button type="submit" loading={draft.busy}>
            {birth ? 'Save changes' : count > 1 ? `Register baby ${order}` : 'Register birth'}
          </Button>
        </>
      )}
    >
      <ActionError of={draft} />
      <div className="bi-sheet">
        <div>
          <div className="bi-row">
            {birth ? (
              <TextInput
                label="Outcome"
                readOnly
                value={BIRTH_OUTCOMES.label(values.outcome)}
                description="What a registration is about stays as it is."
              />
            ) : (
              <SegmentChoice
                label={`${name} is a`}
                required
                options={BIRTH_OUTCOMES.options}
                {...choice('outcome')}
              />
            )}
            <SegmentChoice label="Sex" required options={SEXES.options} {...choice('sex')} />
          </div>
          <div className="bi-row" data-four>
            <DateInput label="Date of birth" withAsterisk {...field('birthDate')} />
            <TimeInput
              label="Time of birth"
              withAsterisk
              description={clockNote}
              inputWrapperOrder={['label', 'input', 'description', 'error']}
              {...field('birthTime')}
            />
            <Select
              className="bi-wide"
              label="Delivery"
              withAsterisk
              placeholder="How was the baby born?"
              data={DELIVERY_MODES.options}
              {...field('deliveryMode')}
              value={values.deliveryMode || null}
            />
          </div>
          <div className="bi-row" data-four>
            <NumberField
              label="Gestational age"
              unit="weeks"
              decimals={0}
              description={
                recorded !== undefined &&
                values.gestationalAgeWeeks !== recorded && (
                  <>
                    {recorded} weeks by her antenatal record{' '}
                    {recorded >= LEAST_WEEKS && (
                      <Button
                        size="compact-xs"
                        variant="subtle"
                        onClick={() => change({ gestationalAgeWeeks: recorded })}
                      >
                        Put in
                      </Button>
                    )}
                  </>
                )
              }
              inputWrapperOrder={['label', 'input', 'description', 'error']}
              asks={weeksQuestion(values.gestationalAgeWeeks, recorded)}
              {...field('gestationalAgeWeeks')}
            />
            <NumberField
              label="Birth weight"
              unit="g"
              decimals={0}
              asks={
                values.birthWeightGrams === '' || values.birthWeightGrams === before?.birthWeightGrams
                  ? ''
                  : askAboutBirthWeight(values.birthWeightGrams, values.gestationalAgeWeeks || undefined)
              }
              {...field('birthWeightGrams')}
            />
            {!isStill && (
              <>
                <NumberField
                  label="Apgar, 1 minute"
                  unit="of 10"
                  decimals={0}
                  min={0}
                  max={10}
                  {...field('apgar1')}
                />
                <NumberField
                  label="Apgar, 5 minutes"
                  unit="of 10"
                  decimals={0}
                  min={0}
                  max={10}
                  {...field('apgar5')}
                />
              </>
            )}
          </div>
          <div className="bi-row" data-names={isLive || undefined}>
            <TextInput label="First name" placeholder="Not named yet" {...field('firstName')} />
            <TextInput label="Last name" placeholder="As the mother’s" {...field('lastName')} />
            {isLive && (
              <Select
                label="Blood group"
                placeholder="Not known"
                clearable
                data={BLOOD_GROUPS}
                {...field('bloodGroup')}
                value={values.bloodGroup || null}
              />
            )}
          </div>
          {isStill && (
            <div className="bi-row">
              <SegmentChoice
                label="The baby died"
                options={STILLBIRTH_TYPES.options}
                {...choice('stillbirthType')}
              />
              <TextInput label="Probable cause" {...field('probableCause')} />
            </div>
          )}
          {!isStill && rules.asksComplications && (
            <Textarea label="Complications" autosize minRows={1} mb={4} {...field('complications')} />
          )}
          {isLive && (
            <section className="bi-part">
              <Checkbox
                label={<b>{before?.admitToNicu ? 'In the newborn unit' : 'Admit to the newborn unit now'}</b>}
                disabled={before?.admitToNicu}
                {...draft.tick('admitToNicu')}
              />
              {values.admitToNicu && !before?.admitToNicu && (
                <div className="bi-row">
                  <Select
                    label="Reason"
                    withAsterisk
                    data={NEWBORN_COMPLICATIONS.options}
                    {...field('nicuAdmissionReason')}
                    value={values.nicuAdmissionReason || null}
                  />
                  <div>
                    <NicuBedField
                      capacity={capacity}
                      loading={loading}
                      bedId={values.nicuBedId}
                      onBedChange={nicuBedId => change({ nicuBedId })}
                      dateOfBirth={momentOf(values)}
                      gestationalAgeWeeks={values.gestationalAgeWeeks}
                      onWardsChanged={reload}
                      onSetupWard={props.onSetupWard}
                    />
                    {!capacity && !loading && (
                      <p className="bi-problem" role="alert">
                        The free cots could not be loaded. Without one the baby is given a cot later, in the
                        newborn unit.
                      </p>
                    )}
                    {errorOf('nicuBedId') && (
                      <p className="bi-problem" role="alert" data-problem tabIndex={-1}>
                        {errorOf('nicuBedId')}
                      </p>
                    )}
                  </div>
                </div>
              )}
            </section>
          )}
          {isLive && !birth && (
            <BirthVaccinesPicker
              value={values.birthVaccines}
              onChange={birthVaccines => change({ birthVaccines })}
              error={errorOf('birthVaccines')}
            />
          )}
        </div>
        <aside>
          {mother.bloodGroup && mother.bloodGroup !== 'Unknown' && (
            <p className="bi-mother">Mother’s blood group {mother.bloodGroup}</p>
          )}
          {isNewDelivery && mother.lastBirthAt && (
            <p className="bi-mother">
              Last birth {birthDayText(mother.lastBirthAt, mother.lastBirthIsOnOrBefore)}
            </p>
          )}
          {birth && (
            <PatientSearch
              label="Another mother"
              description="Only where the baby was registered to the wrong one."
              search={findMothers}
              {...field('mother')}
            />
          )}
          {!birth && babies.length === 0 && (
            <SegmentChoice
              label="Babies of this delivery"
              required
              options={COUNTS}
              value={values.babies}
              onChange={value => change({ babies: value })}
              error={errorOf('babies')}
            />
          )}
          {!birth && count > 1 && (
            <DeliveryList babies={babies} count={count} order={order} onOrder={props.onOrder} />
          )}
          {count > 1 && !birth && <h3>The same for all</h3>}
          {!isStill && (
            <Autocomplete
              label="Place of birth"
              withAsterisk={rules.needsPlace}
              placeholder="Select or type a place"
              data={placeOfBirthSuggestions()}
              {...field('placeOfBirth')}
            />
          )}
          <StaffSearch
            label="Attending clinician"
            required={rules.needsClinician}
            search={findAttendants}
            {...field('clinician')}
          />
          {!isStill && <StaffSearch label="Nurse" search={findNurses} {...field('nurse')} />}
          {!isStill && <TextInput label="Father’s name" {...field('fatherName')} />}
          {late && !isStill && (
            <div className="bi-late">
              <p>Born more than 24 hours ago</p>
              <Select
                label="Why it is registered late"
                data={BACK_DATE_REASONS.options}
                allowDeselect={false}
                {...field('backDateReason')}
              />
              {values.backDateReason === 'other' && (
                <TextInput label="Reason" {...field('backDateReasonNote')} />
              )}
              {rules.needsApprover && (
                <StaffSearch label="Approved by" required search={findApprovers} {...field('approver')} />
              )}
            </div>
          )}
        </aside>
      </div>
    </Dialog>
  );
}

/**
 * A girl named Ada with the number 12 gives "Ada 12". Without a first name the word for the
 * outcome takes its place, and a missing number is left out.
 */
const nameOf = ({ birth, form }: RegisteredBaby): string =>
  [form.firstName || (form.outcome === 'stillbirth' ? 'Stillbirth' : 'Birth'), birth.registrationNumber]
    .filter(Boolean)
    .join(' ');

interface DeliveryListProps {
  babies: readonly RegisteredBaby[];
  count: number;
  order: number;
  /**
   * Left out when the place in the delivery can't be changed; the button "Begin here" then doesn't
   * show.
   */
  onOrder?: (order: number) => void;
}

/**
 * Lists the places of the delivery from 1 to `count`. Each is a baby registered here, the one
 * being entered, one that a colleague registered, or one still to come.
 */
function DeliveryList({ babies, count, order, onOrder }: DeliveryListProps) {
  const places = Array.from({ length: count }, (_, index) => index + 1);
  // The place of the first baby registered here, given that `babies` holds consecutive places that
  // end just before `order`. With order 3 and one baby it is 2, so place 2 finds babies[0].
  const firstHere = order - babies.length;
  return (
    <ol>
      {places.map(place => {
        // Undefined for a place before the first one here, where the index is negative, and for
        // the current and later places, which lie past the end.
        const baby = babies[place - firstHere];
        // The Apgar score is compared with '' because 0 is a real score and must be shown. A
        // missing weight drops out in the filter. While the baby waits on this device, the line
        // says so and shows no numbers.
        if (baby)
          return (
            <li key={place}>
              <IconCircleCheckFilled size={18} aria-hidden="true" />
              <span>
                <b>
                  Baby {place}, {SEXES.label(baby.form.sex).toLowerCase()}
                  {baby.form.outcome === 'stillbirth' && ', stillbirth'}
                </b>{' '}
                {[
                  baby.form.birthTime,
                  baby.form.birthWeightGrams && `${baby.form.birthWeightGrams.toLocaleString('en')} g`,
                  baby.form.apgar1 !== '' &&
                    `Apgar ${baby.form.apgar1}, ${baby.form.apgar5 === '' ? '–' : baby.form.apgar5}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
                <small>
                  {baby.waits
                    ? 'On this device only, sent once there is a connection'
                    : ['Registered', baby.birth.registrationNumber, baby.birth.childNumber]
                        .filter(Boolean)
                        .join(' · ')}
                </small>
              </span>
            </li>
          );
        const isNow = place === order;
        // A place before the current one that found no baby above was registered elsewhere. Only
        // later places offer to begin there, so the order can be moved forward but not back.
        return (
          <li key={place} aria-current={isNow ? 'step' : undefined}>
            <i>{place}</i>
            <span>
              <b>
                Baby {place} of {count}
              </b>{' '}
              {isNow ? 'being entered' : place < order ? 'registered by somebody else' : 'comes next'}
              {onOrder && !isNow && place > order && (
                <Button
                  variant="subtle"
                  size="compact-xs"
                  title="Where a colleague has registered the others"
                  onClick={() => onOrder(place)}
                >
                  Begin here
                </Button>
              )}
            </span>
          </li>
        );
      })}
    </ol>
  );
}

/** What the button will make. */
function Summary({ of, name, isNew }: { of: BirthForm; name: string; isNew: boolean }) {
  const moment = momentOf(of);
  // Counts the vaccines marked as given, not each one that has an entry.
  const doses = Object.values(of.birthVaccines).filter(({ given }) => given).length;
  // The parts that don't apply are false and fall out, so a baby that isn't admitted and got no
  // vaccine leaves just the first.
  const makes = [
    of.outcome === 'live_birth' ? 'A record of its own' : 'An entry in the register of stillbirths',
    of.admitToNicu &&
      (of.nicuBedId ? 'a cot in the newborn unit' : 'a place in the newborn unit, still without a cot'),
    doses > 0 && counted(doses, 'vaccine'),
  ].filter(Boolean);
  // Without a moment of birth or an outcome there is nothing to sum up yet. A new baby gets the
  // hint about the stars, a change an empty paragraph.
  if (!moment || !of.outcome)
    return <p className="bi-sum">{isNew && 'Fields with a star have to be filled in.'}</p>;
  // The role lets a screen reader announce the summary as it changes. A change shows only who the
  // baby is, since it makes no new record.
  return (
    <p className="bi-sum" role="status">
      <b>{[name, SEXES.label(of.sex).toLowerCase(), `born ${bornText(of)}`].filter(Boolean).join(', ')}</b>
      {isNew && makes.join(', ')}
    </p>
  );
}
