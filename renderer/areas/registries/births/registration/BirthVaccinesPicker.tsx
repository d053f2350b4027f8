/*
 * Lets the person who registers a birth tick the doses already given and say which vial each came
 * from. The hospital's schedule supplies the rows and the pharmacy's stock the lots; both are
 * loaded only for somebody who may record doses at birth, while others who may use vaccinations
 * see just an explanation. It keeps no choices itself: each tick or change of source is merged
 * into the value and handed up through onChange.
 */
import { Checkbox, Text } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { BIRTH_DOSE_DAYS, type BirthDoseChoice, type BirthVaccines } from '../../services/birthVaccinations';
import { formatAgeInDays } from '../../services/doseStatus';
import {
  type FacilityScheduleDose,
  immunizationService,
  type VaccineStockItem,
} from '../../services/immunizationService';
import { useVaccinationPermissions } from '../../services/vaccinationRights';
import { DoseSourcePicker } from '../../vaccines/DoseSourcePicker';
import { shownBatch, usualSource } from '../../vaccines/doseSources';

interface BirthVaccinesPickerProps {
  /**
   * Keyed by the id of the dose in the schedule. Unticking keeps the entry with given set to
   * false, so count by given and not by the number of keys.
   */
  value: BirthVaccines;
  onChange: (value: BirthVaccines) => void;
  error?: string;
}

/** The lot that the person sees, never one that the server chooses: a birth may wait for hours before it is sent. */
function shownSource(dose: FacilityScheduleDose, stock: readonly VaccineStockItem[]): string {
  const source = usualSource(dose, stock, dose.stockDrugCode);
  // 'auto' would leave the lot open, so it is replaced by the id of the batch shown for it, or by
  // 'manual' when there is none to show.
  return source === 'auto' ? (shownBatch(source, stock, dose.stockDrugCode)?._id ?? 'manual') : source;
}

/**
 * The set prints a site that equals the route only once. Only an undefined maximum age is left
 * out; 0 days is a real limit and is printed.
 */
const details = (dose: FacilityScheduleDose): string =>
  [
    ...new Set([dose.route, dose.site].filter(Boolean)),
    dose.ageRangeMaxDays !== undefined && `give by ${formatAgeInDays(dose.ageRangeMaxDays).toLowerCase()}`,
  ]
    .filter(Boolean)
    .join(' · ');

/** The doses that were given in the delivery room. */
export function BirthVaccinesPicker({ value, onChange, error }: BirthVaccinesPickerProps) {
  const { usable, canRecordAtBirth } = useVaccinationPermissions();
  const isAsked = usable && canRecordAtBirth;
  const schedule = useLoaded({
    when: isAsked,
    // A dose without an age counts as 99 days old, so it does not pass for a birth dose by having
    // 0 assumed.
    load: async signal =>
      (await immunizationService.getFacilitySchedule(signal)).list.filter(
        dose => dose.isEnabled && (dose.ageInDays ?? 99) <= BIRTH_DOSE_DAYS,
      ),
  });
  // Loaded apart from the schedule, so that when it fails the doses can still be ticked and their
  // lots typed.
  const stock = useLoaded({ when: isAsked, load: signal => immunizationService.getVaccineStock('', signal) });
  // This return must stay below the hooks: React needs them called in the same order on each
  // render, also when the rights change.
  if (!usable) return null;
  const count = Object.values(value).filter(({ given }) => given).length;
  const set = (dose: FacilityScheduleDose, changes: Partial<BirthDoseChoice>) => {
    // The first change to a dose creates its entry. Its source is fixed from the stock loaded by
    // then, and stock that arrives later does not alter it. The label is stored along with it, so
    // the choice can be named without the schedule; trim removes the space left by an empty dose
    // number.
    const known = value[dose._id] ?? {
      label: `${dose.vaccineName} ${dose.doseNumber}`.trim(),
      given: false,
      source: shownSource(dose, stock.data ?? []),
      lotNumber: '',
    };
    // The changes come last and win, and the other doses stay as they are. Unticking changes only
    // given, so ticking again brings back the source and lot chosen before.
    onChange({ ...value, [dose._id]: { ...known, ...changes } });
  };
  return (
    <section className="bi-part" aria-label="Vaccines at birth">
      <h3>Vaccines at birth</h3>
      <Text size="xs" c="gray.7">
        {!canRecordAtBirth
          ? 'A doctor or head nurse can mark birth doses as given here. The baby’s vaccine plan is created when the birth is saved.'
          : count > 0
            ? `${count} given — recorded under your name when the birth is saved.`
            : 'Tick any birth dose already given. The rest go on the baby’s vaccine plan.'}
      </Text>
      {isAsked && (
        <Loaded
          from={schedule}
          failed="The birth doses could not be loaded. The birth can be registered without them; give them from the baby’s vaccine plan."
          empty="This hospital’s schedule has no birth doses."
        >
          {doses => (
            <>
              {stock.error && !stock.data && (
                <Text size="xs" c="orange.9">
                  The pharmacy’s stock could not be loaded: type the lot of each vial.
                </Text>
              )}
              {doses.map(dose => {
                // Undefined until the dose is first touched, which counts as not given.
                const choice = value[dose._id];
                return (
                  <div key={dose._id} className="bi-dose">
                    <Checkbox
                      checked={choice?.given ?? false}
                      onChange={event => set(dose, { given: event.currentTarget.checked })}
                      label={
                        <>
                          <b>{dose.vaccineName}</b> {dose.doseNumber}{' '}
                          {dose.isMandatory && <Tag color="neutral">Mandatory</Tag>}
                        </>
                      }
                      description={details(dose)}
                    />
                    {choice?.given ? (
                      <DoseSourcePicker
                        dose={dose}
                        choice={choice}
                        onChange={({ source, lotNumber }) => set(dose, { source, lotNumber })}
                        stock={stock.data ?? []}
                        linkedCode={dose.stockDrugCode || undefined}
                        showExpiry={false}
                        isOffline
                      />
                    ) : (
                      <small>Not ticked: goes on the vaccine plan</small>
                    )}
                  </div>
                );
              })}
            </>
          )}
        </Loaded>
      )}
      {error && (
        <Text size="xs" c="red.8" role="alert" data-problem tabIndex={-1}>
          {error}
        </Text>
      )}
    </section>
  );
}
