/*
 * Reads, changes and resets the e-mail switches of one laboratory over the laboratory calls. Each
 * answer passes through emailSettingsOf with false as its second argument, so all three calls give
 * back settings of the same shape.
 */
import { type EmailSettingsCalls, emailSettingsOf } from '#ui/messaging/services/emailSettingsService';
import { laboratory } from '../services/labCalls';

const ofLaboratory = (itemId: string) => ({ collection: 'lab-email-settings', itemId });

/** Which automated e-mails a laboratory sends; without a word of its server, none. */
export const labEmailSettings: EmailSettingsCalls = {
  get: async id => emailSettingsOf(await laboratory.read('getEmailSettings', [id]), false),
  update: async (id, change) =>
    emailSettingsOf(await laboratory.write('updateEmailSettings', [id], change, ofLaboratory(id)), false),
  // The change is empty, since the call itself says what happens; the operation is set to 'update'
  // over whatever ofLaboratory gives.
  reset: async id =>
    emailSettingsOf(
      await laboratory.write('resetEmailSettings', [id], {}, { ...ofLaboratory(id), operation: 'update' }),
      false,
    ),
};
