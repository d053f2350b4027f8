import { registryService } from '#areas/registries/services/registryService';
import { apiClient } from '#core/http/apiClient';
import { apiErrorMessage } from '#core/kit/errors';
import { saveFile } from '#ui/files/saveFile';

/** Saves the register of deaths as the server writes it; false when the person closed the dialog. */
export async function exportDeathRegisterCsv({ from, to }: { from: string; to: string }): Promise<boolean> {
  let content: Blob;
  try {
    content = await apiClient.getBlob(registryService.buildDeathsExportUrl({ from, to }));
  } catch (error) {
    const { status } = error as { status?: number };
    throw new Error(status ? `Export failed (${status})` : apiErrorMessage(error, 'Export failed.'));
  }
  return saveFile({ name: `death-register-${from}-to-${to}.csv`, content });
}
