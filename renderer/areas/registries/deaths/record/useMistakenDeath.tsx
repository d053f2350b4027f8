import { emitDataChanged } from '#core/events/dataChanged';
import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { type Action, useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { registryService } from '../../services/registryService';

interface MistakenDeath {
  /** None where the death is not registered yet. */
  deathId?: string;
  patientId: string;
  name: string;
}

/** Takes back a death that was recorded by mistake, for the wrong person or too early. */
export function useMistakenDeath(
  onDone?: () => void,
): Action<[MistakenDeath]> & { ask: (of: MistakenDeath) => void } {
  const prompt = usePrompt();
  const action = useAction(
    async ({ deathId, patientId, name }: MistakenDeath) => {
      if (deathId)
        await registryService.deleteDeath(deathId).catch(error => {
          // Deleted by the first press, whose second step had failed.
          if (statusOf(error) !== 404) throw error;
        });
      if (patientId)
        await registryService.takeBackDeath(patientId).catch(error => {
          // The record has gone from the screen with the first step, and its button with it.
          if (deathId)
            Toast.error(
              `${name} may still count as dead. Look under "Died, not yet registered", and withdraw the death record there. ${apiErrorMessage(error)}`,
              0,
            );
          throw error;
        });
      emitDataChanged(['deaths', 'deceased', 'patients', 'morgue-bays'], 'update');
    },
    { done: 'The death record was withdrawn', failed: 'The death record could not be withdrawn.', onDone },
  );
  const ask = async (of: MistakenDeath) => {
    const isMeant = await prompt.confirm({
      title: `Is ${of.name} alive?`,
      message: `${of.deathId ? 'The record of the death is deleted' : 'They no longer count as dead'}, and doctors can order for them again. Their stay goes on, in their bed unless somebody else has it by now. Medicines, operations and appointments stay ended: their doctor and nurses are told which, and decide on each again.`,
      confirmLabel: 'Withdraw the death record',
      cancelLabel: 'Go back',
      danger: true,
    });
    if (isMeant) await action.run(of);
  };
  return { ...action, ask: of => void ask(of) };
}
