/*
 * Takes a menu from a CSV or Excel file into a dated week or a cycle week. Picking a file sends it
 * to the server as a trial, and the answer fills the preview and unlocks the import button. That
 * button first counts the dishes already at the target, asks if there are any, and only then sends
 * the same file again to be applied. The target is worked out from the chosen mode and week on
 * each render, so these steps share it. When the import succeeds, `onDone` is told where the menu
 * went.
 */
import { Alert, Button, FileButton, Group, Select } from '@mantine/core';
import { IconFileUpload } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatOpsDayMonth } from '#core/display/facilityTime';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import type { MenuImportPreview } from '../services/cateringRecords';
import { cateringService, type MenuTarget } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { DAY_LABELS, dietLabel, formatOpsMoney, mealLabel, NO_ALLERGENS } from '../vocabulary';
import { mealsWithoutDish } from './menuRules';

interface MenuImportDialogProps {
  /**
   * Sets only where the choice starts. Opened from a dated week, the dialog offers that week and
   * the cycle; opened from a cycle week, it offers the cycle alone.
   */
  defaultTarget: MenuTarget;
  onClose: () => void;
  /** Where it was imported to. */
  onDone: (target: MenuTarget) => void;
}

/**
 * Limits the rows of ready dishes in the preview, not what is imported. Rows with problems are
 * listed in full.
 */
const SHOWN = 8;

/**
 * Shows what the server made of the file. Meals without a dish are mentioned only when no row has
 * a problem, since a row that could not be read may be the very dish that seems to be missing.
 */
function Preview({ of: { items, problems, gaps }, currency }: { of: MenuImportPreview; currency: string }) {
  // With 11 ready rows this is 3 and "3 more ready" is shown; with 5 it is -3, which is why it is
  // tested against 0 before use.
  const more = items.length - SHOWN;
  return (
    <section className="ml-history" aria-label="Preview">
      <h3>
        Preview · {items.length} ready, {problems.length} to check
      </h3>
      <table className="ml-cycle">
        <thead>
          <tr>
            {['Day', 'Meal', 'Diet', 'Dish', 'Allergens', 'Cost'].map(title => (
              <th key={title} scope="col">
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {items.slice(0, SHOWN).map((item, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows of a file have no names and never move
            <tr key={at}>
              <td>{DAY_LABELS[item.dayIndex]}</td>
              <td>{mealLabel(item.meal)}</td>
              <td>{dietLabel(item.diet, item.specialDiet)}</td>
              <td>{item.dish}</td>
              <td>
                {item.allergens
                  .filter(name => name !== NO_ALLERGENS)
                  .map(name => (
                    <Tag key={name} color="neutral">
                      {name}
                    </Tag>
                  ))}
                {item.allergens.length === 0 && <Tag color="urgent">Allergens not entered</Tag>}
              </td>
              <td>{formatOpsMoney(item.costPerServe, currency)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      {more > 0 && <p className="ml-quiet">{more} more ready</p>}
      {problems.map(({ row, message }) => (
        <p key={`${row} ${message}`} className="ml-quiet">
          Row {row} <Tag color="warning">{message}</Tag>
        </p>
      ))}
      {problems.length === 0 && gaps.length > 0 && (
        <p className="ml-quiet">{mealsWithoutDish(gaps.length)}</p>
      )}
    </section>
  );
}

/** Takes in a whole menu: tried on the server first, then saved as a draft or into the cycle. */
export function MenuImportDialog({ defaultTarget, onClose, onDone }: MenuImportDialogProps) {
  const { settings } = useKitchen();
  const prompt = usePrompt();
  // Undefined when the dialog was opened for a cycle week; the starting mode and the list of
  // places to import into both follow from that.
  const week = 'weekStart' in defaultTarget ? defaultTarget.weekStart : undefined;
  const [mode, setMode] = useState<'week' | 'cycle'>(week ? 'week' : 'cycle');
  // Kept while the mode is 'week', so switching there and back does not lose the chosen number.
  // Starts at 1 when the dialog was opened from a dated week.
  const [cycleWeek, setCycleWeek] = useState('cycleWeek' in defaultTarget ? defaultTarget.cycleWeek : 1);
  // The test of `week` also satisfies the type, as mode 'week' is only reachable when there is
  // one.
  const target: MenuTarget = mode === 'week' && week ? { weekStart: week } : { cycleWeek };
  // The time of picking marks each choice as new, even when the same file is picked again after it
  // was corrected. It is the `choice` of the trial and also the key of the file button, which is
  // built anew each time; a browser's file input would otherwise report no change for the same
  // file.
  const [picked, setPicked] = useState<{ file: File; at: number }>();
  // The file is what is looked at; where it goes is chosen afterwards and needs no new look.
  const tried = useLoaded({
    choice: [picked?.at],
    when: picked !== undefined,
    every: 0,
    // `apply: false` asks for a trial only. The `!` relies on `when`, which holds the load back
    // until a file is picked.
    load: () => cateringService.importMenu(picked!.file, { ...target, apply: false }),
  });
  // The template is fetched before anything is saved, so a failed request leaves no file behind
  // and its error appears in the dialog.
  const template = useAction(
    async () =>
      saveFile({ name: 'Velto menu template.csv', content: await cateringService.importTemplate() }),
    { done: false },
  );
  // Sends the file itself again, not the rows of the preview, so it is read afresh for the target
  // chosen by now. A file is certain to be there, because the import button stays disabled until a
  // preview has ready rows.
  const apply = useAction(() => cateringService.importMenu(picked!.file, { ...target, apply: true }), {
    done: 'Menu imported as a draft.',
    onDone: () => onDone(target),
  });
  // Counts at the moment of the click, so the question is about what stands at the target now and
  // not when the dialog was opened.
  const look = useAction(async () => (await cateringService.getMenu(target)).items.length, {
    done: false,
    // Not waited for: the count is finished here, and its action should not stay busy while the
    // question is open.
    onDone: count => void askApply(count),
  });
  /** What stands there already is lost. */
  const askApply = async (count: number) => {
    // An empty target has nothing to lose, so a count of 0 goes straight on without a question. A
    // no sends nothing and leaves the file and the target as chosen.
    const isSure =
      count === 0 ||
      (await prompt.confirm({
        title: `Put this menu in place of ${counted(count, 'dish', 'dishes')}?`,
        message: 'What is planned there now is lost.',
        confirmLabel: 'Import as a draft',
        danger: true,
      }));
    if (isSure) await apply.run();
  };
  // Importing needs at least one ready row and no trial under way. Problem rows do not block it:
  // 20 ready and 2 to check can still be imported.
  const { data: preview } = tried;
  // A cycle of 3 weeks gives '1', '2', '3'. Without a known length, four weeks are offered.
  const weeks = Array.from({ length: settings.cycleWeeks ?? 4 }, (_, at) => String(at + 1));
  const into = [
    ...(week ? [{ value: 'week' as const, label: `Week of ${formatOpsDayMonth(week)}, as a draft` }] : []),
    { value: 'cycle' as const, label: 'Repeating cycle, week' },
  ];
  return (
    <Dialog
      title="Import menu"
      size={820}
      onClose={onClose}
      busy={apply.busy}
      foot={
        <>
          <SaveFileButton of={template} variant="subtle" mr="auto">
            Download the template
          </SaveFileButton>
          <Button variant="default" onClick={onClose}>
            Cancel
          </Button>
          <Button
            disabled={!preview?.items.length || tried.loading}
            loading={apply.busy || look.busy}
            onClick={() => look.run()}
          >
            Import as a draft
          </Button>
        </>
      }
    >
      <ActionError of={apply} />
      <ActionError of={look} />
      <ActionError of={template} />
      <Group gap="sm" mb="sm">
        <FileButton
          key={picked?.at}
          accept=".csv,text/csv,.xlsx,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"
          disabled={apply.busy}
          onChange={file => file && setPicked({ file, at: Date.now() })}
        >
          {button => (
            <Button {...button} variant="default" leftSection={<IconFileUpload size={16} />}>
              {picked ? 'Choose another file' : 'Choose file'}
            </Button>
          )}
        </FileButton>
        <span className="ml-quiet">
          {picked ? (
            <>
              <b>{picked.file.name}</b>{' '}
              {preview &&
                `${counted(preview.dishes, 'dish', 'dishes')} found, ${counted(preview.meals, 'meal')}`}
              {tried.loading && 'is being looked at…'}
            </>
          ) : (
            'Choose a CSV or Excel file.'
          )}
        </span>
      </Group>
      {Boolean(tried.error) && !tried.loading && (
        <Alert role="alert" color="red" mb="sm">
          {apiErrorMessage(tried.error)}
        </Alert>
      )}
      {preview && <Preview of={preview} currency={settings.currency} />}
      <div className="ml-fields">
        <div>
          <div className="ml-label">Import into</div>
          <Group gap="sm">
            <ChoiceChips label="Import into" size="sm" options={into} value={mode} onChange={setMode} />
            {mode === 'cycle' && (
              <Select
                aria-label="Cycle week"
                w={80}
                data={weeks}
                allowDeselect={false}
                value={String(cycleWeek)}
                onChange={chosen => chosen && setCycleWeek(Number(chosen))}
              />
            )}
          </Group>
        </div>
        <Alert color="info">
          Use the Velto template, or the menu sheet you use now with columns for day, meal, diet, dish,
          allergens and cost. Nothing reaches the wards until you publish.
        </Alert>
      </div>
    </Dialog>
  );
}
