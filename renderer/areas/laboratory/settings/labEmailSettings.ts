import { lisClient } from '#core/lab/lisClient';
import { type EmailSettingsCalls, emailSettingsOf } from '#ui/messaging/services/emailSettingsService';
import { labAt } from '../services/labRoutes';

const ofLaboratory = (itemId: string) => ({ collection: 'lab-email-settings', itemId });

/** Which automated e-mails a laboratory sends; without a word of its server, none. */
export const labEmailSettings: EmailSettingsCalls = {
  get: async id => emailSettingsOf(await lisClient.get(labAt('emailSettings', id)), false),
  update: async (id, change) =>
    emailSettingsOf(await lisClient.put(labAt('emailSettings', id), change, ofLaboratory(id)), false),
  reset: async id =>
    emailSettingsOf(
      await lisClient.post(labAt('resetEmailSettings', id), {}, { ...ofLaboratory(id), operation: 'update' }),
      false,
    ),
};
