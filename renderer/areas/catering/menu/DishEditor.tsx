/*
 * Shows the form for one dish and turns what was entered into a save or a removal through
 * cateringService. An `_id` in `initial` makes it an edit; without one a new dish is added, which
 * may stand on several days at once. The entered values live in the draft, and the chips, the
 * title and the notice about live wards read them from there. Submitting first passes the allergen
 * question in `save` and then goes to the draft. Removal is a separate action with its own
 * question, and both are given the same `reload` and `onClose`.
 */
import { Alert, Button, Chip, Group, Select, TextInput } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { NumberField } from '#ui/inputs/NumberField';
import type { MenuItem } from '../services/cateringRecords';
import { cateringService, type MenuTarget } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import {
  CATERING_MEALS,
  DAY_LABELS,
  dietLabel,
  MENU_DIETS,
  mealLabel,
  mealWord,
  NO_ALLERGENS,
  WEEKDAY_NAMES,
} from '../vocabulary';

/**
 * `days` is required even for a new dish, because the form works on a list of days while a stored
 * dish has one `dayIndex`.
 */
interface DishEditorProps {
  /** A dish that exists has its identifier. */
  initial: Partial<MenuItem> & { days: number[] };
  /**
   * Either a dated week or a week of the cycle. Its fields are spread into the body that is saved,
   * and an update also gets it as a separate argument.
   */
  target: MenuTarget;
  /** The wards see this week already. */
  live: boolean;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

const MEALS = CATERING_MEALS.map(value => ({ value, label: mealLabel(value) }));
const DIETS = MENU_DIETS.map(value => ({ value, label: dietLabel(value) }));

/** Adds, changes, moves or removes a dish. */
export function DishEditor({ initial, target, live, reload, onClose }: DishEditorProps) {
  const { settings } = useKitchen();
  const prompt = usePrompt();
  const { _id } = initial;
  // A new dish starts as a normal lunch unless `initial` says otherwise. An unknown cost starts as
  // an empty string, not 0, so that a cost nobody entered stays different from a dish that costs
  // nothing.
  const draft = useDraft({
    first: {
      days: initial.days,
      meal: initial.meal ?? 'lunch',
      diet: initial.diet ?? 'normal',
      specialDiet: initial.specialDiet ?? '',
      dish: initial.dish ?? '',
      note: initial.note ?? '',
      allergens: initial.allergens ?? [],
      costPerServe: initial.costPerServe ?? ('' as number | ''),
    },
    // Spreading `false` adds nothing, so a field without a problem has no key here. No days and a
    // dish of only spaces give both messages; one day and a filled name give an empty object.
    check: ({ days, dish }) => ({
      ...(days.length === 0 && { days: 'Choose at least one day.' }),
      ...(!dish.trim() && { dish: 'Enter the dish.' }),
    }),
    // Puts the form into the shape that is stored: blank notes and an empty cost become null,
    // while a cost of 0 stays 0. A special diet is kept only while the diet is 'special', so one
    // chosen before switching to another diet is dropped. The empty choice, "All special diets",
    // is stored as null too.
    save: ({ specialDiet, dish, note, costPerServe, ...form }) => {
      const body = {
        ...target,
        ...form,
        dish: dish.trim(),
        note: note.trim() || null,
        specialDiet: form.diet === 'special' && specialDiet ? specialDiet : null,
        costPerServe: costPerServe === '' ? null : costPerServe,
      };
      // The name and allergens as they were when the dialog opened go along with the identifier,
      // apart from the edited ones in `body`. Both have defaults because `initial` is partial.
      const { dish: known = '', allergens: listed = [] } = initial;
      return _id
        ? cateringService.updateMenuItem({ _id, dish: known, allergens: listed }, body, target)
        : cateringService.addMenuItem(body);
    },
    done: live ? 'Dish saved. It is live on the wards and nurses are told.' : 'Dish saved.',
    reload,
    onDone: onClose,
  });
  // The `!` holds because the button that leads here is rendered only when there is an `_id`.
  const remove = useAction(() => cateringService.deleteMenuItem(_id!), {
    done: 'Dish removed.',
    reload,
    onDone: onClose,
  });
  const { days, meal, diet, allergens, dish } = draft.values;
  // One chosen day is named and more are counted: `[2]` gives the name at index 2, `[0, 2, 4]`
  // gives "3 days".
  const dayText = days.length === 1 ? WEEKDAY_NAMES[days[0]!]! : `${days.length} days`;
  // A stored dish stands on exactly one day, so a click moves it there, and clicking its present
  // day changes nothing. A new dish collects days: with `[0, 2]`, clicking 1 filters nothing out,
  // so it is added and sorted to `[0, 1, 2]`; clicking 2 makes the list shorter, which shows it
  // was chosen, and leaves `[0]`.
  const toggleDay = (day: number) => {
    const others = days.filter(each => each !== day);
    if (_id) draft.change({ days: [day] });
    else
      draft.change({ days: (others.length < days.length ? others : [...days, day]).sort((a, b) => a - b) });
  };
  // Keeps `NO_ALLERGENS` and real allergens from standing in the list together: choosing one side
  // clears the other. Clicking a chosen chip only takes it off, so the list can become empty,
  // which means "not entered" and is not the same as "none".
  const toggleAllergen = (name: string) => {
    if (allergens.includes(name)) return draft.change({ allergens: allergens.filter(each => each !== name) });
    // "None" is an answer of its own.
    const others = name === NO_ALLERGENS ? [] : allergens.filter(each => each !== NO_ALLERGENS);
    draft.change({ allergens: [...others, name] });
  };
  // A word that the kitchen's list no longer has stands in the dish all the same, and can be taken off.
  const offered = new Set([...settings.allergens.map(({ name }) => name), ...(initial.allergens ?? [])]);
  // Taken out here because the chips add it again at the end; left in, it could appear twice with
  // the same key.
  offered.delete(NO_ALLERGENS);
  // Compares with the dish as opened, not with the last click. If it opened with milk and egg and
  // only egg is still chosen, this holds milk; putting milk back empties it again. Choosing "None
  // of these" takes off both. A new dish without allergens in `initial` has nothing to take off
  // and is never questioned.
  const taken = (initial.allergens ?? []).filter(each => each !== NO_ALLERGENS && !allergens.includes(each));
  /** Taken off a dish that is cooked, an allergen sends the usual tray to whoever got a safe one. */
  const save = async () => {
    // With nothing taken off, the first condition settles it and no question is shown. Otherwise
    // the draft is submitted only after a yes; a no leaves the form open with its values.
    const isSure =
      taken.length === 0 ||
      (await prompt.confirm({
        title: `Does ${dish.trim() || 'this dish'} hold no ${taken.join(', ').toLowerCase()}?`,
        message: live
          ? 'Patients with this allergy get the usual tray as soon as you save.'
          : 'Patients with this allergy will get the usual tray.',
        confirmLabel: `It holds no ${taken.join(', ').toLowerCase()}`,
        danger: true,
      }));
    if (isSure) draft.submit();
  };
  // The question uses the name the dish was opened with, since that is the stored dish that goes,
  // whatever has been typed since.
  const askRemove = async () => {
    const isSure = await prompt.confirm({
      title: `Remove ${initial.dish}?`,
      message: live ? 'It leaves the menu on all wards at once, and nurses are told.' : undefined,
      confirmLabel: 'Remove dish',
      danger: true,
    });
    if (isSure) await remove.run();
  };
  const title = _id ? `Edit dish, ${WEEKDAY_NAMES[initial.dayIndex ?? 0]} ${mealWord(meal)}` : 'Add dish';
  return (
    <Dialog
      title={title}
      size={620}
      onClose={onClose}
      onLeave={draft.leave}
      onSubmit={save}
      busy={draft.busy || remove.busy}
      foot={leave => (
        <>
          {_id && (
            <Button variant="subtle" color="red" mr="auto" loading={remove.busy} onClick={askRemove}>
              Remove dish
            </Button>
          )}
          <Button variant="default" onClick={leave}>
            Cancel
          </Button>
          <Button type="submit" loading={draft.busy}>
            Save dish
          </Button>
        </>
      )}
    >
      <ActionError of={draft} />
      <ActionError of={remove} />
      <div className="ml-fields">
        <div data-problem={draft.field('days').error ? true : undefined}>
          <div className="ml-label">Days</div>
          <Group gap={6} role="group" aria-label="Days">
            {DAY_LABELS.map((name, day) => (
              <Chip key={name} size="xs" checked={days.includes(day)} onChange={() => toggleDay(day)}>
                {name}
              </Chip>
            ))}
          </Group>
          {draft.field('days').error && <p className="ml-wrong">{draft.field('days').error}</p>}
        </div>
        <div>
          <div className="ml-label">Meal</div>
          <ChoiceChips
            label="Meal"
            options={MEALS}
            value={meal as never}
            onChange={value => draft.change({ meal: value })}
          />
        </div>
        <div>
          <div className="ml-label">Diet</div>
          <ChoiceChips
            label="Diet"
            options={DIETS}
            value={diet as never}
            onChange={value => draft.change({ diet: value })}
          />
        </div>
        {diet === 'special' && (
          <Select
            label="Special diet"
            data={[
              { value: '', label: 'All special diets' },
              ...settings.specialDiets.map(value => ({ value, label: value })),
            ]}
            allowDeselect={false}
            {...draft.field('specialDiet')}
          />
        )}
        <TextInput label="Dish" maxLength={200} withAsterisk {...draft.field('dish')} />
        <div>
          <div className="ml-label">Allergens in this dish</div>
          <Group gap={6} role="group" aria-label="Allergens in this dish">
            {[...offered, NO_ALLERGENS].map(name => (
              <Chip
                key={name}
                size="xs"
                checked={allergens.includes(name)}
                onChange={() => toggleAllergen(name)}
              >
                {name === NO_ALLERGENS ? 'None of these' : name}
              </Chip>
            ))}
          </Group>
          <p className="ml-quiet ml-below">
            None selected means no allergy checks. Patients with matching allergies are flagged on the ward
            and the kitchen board.
          </p>
        </div>
        <NumberField
          label={`Cost per serve (${settings.currency})`}
          min={0}
          decimals={2}
          w={180}
          {...draft.field('costPerServe')}
        />
        <TextInput
          label="Note for the wards"
          placeholder="Optional, for example served with soup"
          maxLength={300}
          {...draft.field('note')}
        />
        {live && (
          <Alert color="info">
            This changes {dayText} {mealWord(meal)}. It goes live on all wards when you save, and nurses on
            wards with {dietLabel(diet).toLowerCase()} diets are told.
          </Alert>
        )}
      </div>
    </Dialog>
  );
}
