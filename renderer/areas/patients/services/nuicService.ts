import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import { recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';

export type WritingHand = 'R' | 'L';
export type NuicSex = 'M' | 'F' | 'TG';

/** What the code is computed from. */
export interface NuicParts {
  hand: WritingHand;
  birthOrder: number;
  district: string;
  sexRecorded: NuicSex;
}

export interface NuicState {
  /** The code is used at this facility. */
  available: boolean;
  issued?: { nuic: string } | null;
  /** What the patient record knows of the parts. */
  suggestion?: { hand?: string; birthOrder?: string | number; district?: string; sexRecorded?: string };
}

export interface NuicPreview {
  nuic?: string | null;
  missing?: string[];
  possibleMatches?: { name: string; mrn: string }[];
  elsewhereCount?: number;
}

/** The code that stands for a client's name on HIV and STI records. Computed and compared by the server only. */
export const nuicService = {
  getState: async (patientId: string, signal?: AbortSignal): Promise<NuicState | undefined> =>
    recordOf<NuicState>(
      await apiClient.get(path`/patients/${patientId}/nuic`, undefined, { noOffline: true, signal }),
    ),
  preview: async (patientId: string, parts: NuicParts, signal?: AbortSignal): Promise<NuicPreview> =>
    recordOf<NuicPreview>(
      await apiClient.request(path`/patients/${patientId}/nuic/preview`, {
        method: 'POST',
        body: JSON.stringify(parts),
        signal,
      }),
    ) ?? {},
  async issue(patientId: string, code: NuicParts & { nuic?: string; reason?: string }): Promise<void> {
    // Not the client's own write: that would lay the parts over the cached patient's fields.
    await apiClient.request(path`/patients/${patientId}/nuic`, {
      method: 'POST',
      body: JSON.stringify(code),
    });
    emitDataChanged('patients', 'update');
  },
};
