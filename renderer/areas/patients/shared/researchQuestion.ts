import type { ComponentType } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { provided } from '#ui/data/provided';
import { Toast } from '#ui/feedback/Toast';

/** Whether a patient may be asked about studies, and how. */
export interface ContactPreference {
  status: 'yes' | 'no' | 'not_asked';
  channel: string;
  language: string;
}

export const NOT_ASKED: ContactPreference = { status: 'not_asked', channel: '', language: '' };

/** The question that a research unit adds to the registration of a patient. */
export interface ResearchQuestion {
  /** Shows nothing where the facility does not ask. */
  Question: ComponentType<{ value: ContactPreference; onChange: (value: ContactPreference) => void }>;
  setContactPreference: (
    patientId: string,
    preference: {
      status: string;
      channel?: string;
      language?: string;
      source: 'chart' | 'registration';
    },
  ) => Promise<unknown>;
}

/** The research pages bring the question along when they are part of the application. */
export const researchQuestion = provided<ResearchQuestion>();

/** Saves the answer; registration never waits for it, and one of a patient who is not sent yet waits behind them. */
export function saveContactPreference(
  patientId: string,
  { status, channel, language }: ContactPreference,
): void {
  if (status === 'not_asked') return;
  const isYes = status === 'yes';
  researchQuestion
    .getProvided()
    ?.setContactPreference(patientId, {
      status,
      ...(isYes && channel && { channel }),
      ...(isYes && language.trim() && { language: language.trim() }),
      source: 'registration',
    })
    .catch(error => {
      const reason = apiErrorMessage(error, '');
      Toast.warning(
        `The answer about research contact was not saved. Enter it in the patient's chart. ${reason}`.trim(),
      );
    });
}
