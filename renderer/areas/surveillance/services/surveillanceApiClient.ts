import { settings } from '#core/config/settings';
import { exchange, markOffline, refusalOf } from '#core/http/exchange';
import { asText, firstOf, isRecord } from '#core/kit/answers';

export interface SurveillanceSetup {
  email: string;
  inviteToken: string;
  setupToken: string;
  password: string;
  fullName: string;
  position: string;
}

/** Before anybody has an account: no token, and nothing that could wait in a queue, since it holds secrets. */
async function openPost(address: string, body: object): Promise<unknown> {
  const init = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  };
  const answer = await exchange(settings.surveillanceApiBaseUrl + address, init, {}).catch(error => {
    throw markOffline(error);
  });
  if (answer.ok) return answer.body;
  throw refusalOf(answer);
}

/** The surveillance server's part in an invited administrator's set-up. */
export const surveillanceApiClient = {
  validateInvite: (email: string, inviteToken: string) =>
    openPost('/surveillance/setup/invitation', { email, inviteToken }),
  requestOtp: (email: string) => openPost('/surveillance/setup/code', { email }),
  async verifySetupOtp(email: string, code: string): Promise<{ setupToken: string }> {
    const answer = await openPost('/surveillance/setup/code/verify', { email, code });
    const root = isRecord(answer) ? answer : {};
    const data = isRecord(root.data) ? root.data : {};
    return { setupToken: asText(firstOf(root.setupToken, data.setupToken)) };
  },
  completeSetup: (setup: SurveillanceSetup) => openPost('/surveillance/setup/complete', setup),
};
