/*
 * Adds a servicing plan, or changes or stops an existing one; whether `plan` is given decides
 * which. The draft starts from `planForm`, is checked, and goes to the service as a create or an
 * update. Stopping is an action of its own beside the draft, with its own question, busy state and
 * error. Both end by reloading the caller's list and closing the dialog.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import type { ServicingPlan } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { withKept } from '../shared/choices';
import { WorkerPicker } from '../shared/WorkerPicker';
import { useWorkshop } from '../shared/workshop';
import { SERVICING_FREQUENCY_LABELS } from '../vocabulary';
import '../maintenance.css';

interface ServicingPlanDialogProps {
  plan?: ServicingPlan;
  /** Chosen for a new one. */
  assetId?: string;
  /**
   * Asks for no more than a `reload` function, so the page can hand over its whole load object.
   */
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * Used for the first values and again for a plan that was read afresh, so that the two have the
 * same shape and can be compared field by field. An empty frequency falls back to monthly as a
 * missing one does; the other fields fall back only when there is no value.
 */
const planForm = (plan: ServicingPlan | undefined, usual: { assetId: string; today: string }) => ({
  assetId: plan?.assetId ?? usual.assetId,
  work: plan?.work ?? '',
  frequency: plan?.frequency || 'monthly',
  nextDue: plan?.nextDue ?? usual.today,
  contractor: plan?.contractor ?? '',
  assignedIds: plan?.assigned.map(({ _id }) => _id) ?? [],
});
type PlanForm = ReturnType<typeof planForm>;

/** Which work comes back how often, and who does it. */
export function ServicingPlanDialog({ plan, assetId = '', reload, onClose }: ServicingPlanDialogProps) {
  const { workers, tz } = useWorkshop();
  const { day: today } = useFacilityClock(tz);
  const prompt = usePrompt();
  const assets = useLoaded({ load: maintenanceService.assets });
  const draft = useDraft({
    first: planForm(plan, { assetId, today }),
    ...(plan && {
      meanwhile: {
        // Reads the whole list and picks this plan by its id. If it is no longer there, the result
        // is undefined instead of a form filled with defaults.
        read: async () => {
          const now = (await maintenanceService.plans()).rows.find(({ _id }) => _id === plan._id);
          return now && planForm(now, { assetId, today });
        },
        parts: [
          {
            label: 'Done by',
            fields: ['assignedIds'] as const,
            // Ids would mean nothing to a reader, so they are turned into names, in the order of
            // the workers' list and not in the order they were ticked.
            text: ({ assignedIds }: PlanForm) =>
              workers
                .filter(({ _id }) => assignedIds.includes(_id))
                .map(({ name }) => name)
                .join(', '),
          },
        ],
      },
    }),
    // Each condition that fails adds one message under its field's name, so a complete form gives
    // an empty object. Work that consists of spaces only counts as missing.
    check: form => ({
      ...(!form.assetId && { assetId: 'Which asset?' }),
      ...(!form.work.trim() && { work: 'What is done?' }),
      ...(!form.nextDue && { nextDue: 'When is it due?' }),
    }),
    // A contractor left blank is sent as null rather than as empty text, so that an update can
    // clear a name that was there before.
    save: form => {
      const body = { ...form, contractor: form.contractor || null };
      return plan ? maintenanceService.updatePlan(plan._id, body) : maintenanceService.createPlan(body);
    },
    done: 'Plan saved.',
    reload,
    onDone: onClose,
  });
  // Sends only the stop mark, so edits still open in the draft are not saved along with it.
  // `plan!` holds because the button that leads here is rendered only for an existing plan.
  const stop = useAction(() => maintenanceService.updatePlan(plan!._id, { stop: true }), {
    done: 'Plan stopped.',
    reload,
    onDone: onClose,
  });
  const askStop = async () => {
    // The name and work in the question come from the plan as it was handed in, not from what has
    // been typed since.
    const isSure = await prompt.confirm({
      title: `Stop "${plan!.work}" for ${plan!.asset?.name ?? 'this asset'}?`,
      message: 'No more servicing jobs are issued for it. Nothing here brings the plan back.',
      confirmLabel: 'Stop this plan',
      cancelLabel: 'Keep it',
      danger: true,
    });
    if (isSure) await stop.run();
  };
  // Until the assets are loaded, or if that fails, the plan's own asset is the single choice, so
  // the locked field can still show its name. A new plan has nothing to offer until then.
  const known = plan?.asset ? [{ ...plan.asset }] : [];
  const offered = assets.data ?? known;
  return (
    <FormDialog
      title={plan ? 'Change servicing plan' : 'Add a servicing plan'}
      size={680}
      draft={draft}
      submit={plan ? 'Save plan' : 'Add plan'}
      onClose={onClose}
    >
      <div className="mt-form">
        <ActionError of={stop} />
        <Select
          label="Asset"
          withAsterisk
          placeholder="Choose an asset"
          searchable
          disabled={plan !== undefined}
          description={assets.error ? 'The assets could not be loaded.' : undefined}
          data={offered.map(({ _id, code, name, location }) => ({
            value: _id,
            label: [`${code} ${name}`, location].filter(Boolean).join(', '),
          }))}
          {...draft.field('assetId')}
        />
        <TextInput
          label="Work"
          withAsterisk
          placeholder="For example, weekly run test, 30 minutes on load"
          {...draft.field('work')}
        />
        <div className="mt-row">
          <Select
            label="How often"
            allowDeselect={false}
            data={SERVICING_FREQUENCY_LABELS.options}
            {...draft.field('frequency')}
          />
          <DateInput label="Next due" withAsterisk max="" {...draft.field('nextDue')} />
        </div>
        <WorkerPicker
          label="Done by"
          workers={withKept(workers, plan?.assigned)}
          value={draft.values.assignedIds}
          onChange={assignedIds => draft.change({ assignedIds })}
        />
        <TextInput label="Or contractor" {...draft.field('contractor')} />
        <p className="mt-quiet">
          Velto issues a servicing work order a week before each due date, so it can be planned into the week.
          When it is completed, the next due date moves on by itself.
        </p>
        {plan && (
          <div>
            <Button variant="default" c="red.7" size="xs" loading={stop.busy} onClick={askStop}>
              Stop this plan
            </Button>
          </div>
        )}
      </div>
    </FormDialog>
  );
}
