import { storageService } from '#core/files/storageService';
import { apiClient } from '#core/http/apiClient';
import { asText, firstOf, recordOf } from '#core/kit/answers';

const CAN_BE_SHOWN = /^(https?:|data:|blob:)/i;

/** An address that shows the signed-in person's picture, where the one at hand is only its key. */
export async function findProfilePicture(known: string | undefined): Promise<string | undefined> {
  if (known && CAN_BE_SHOWN.test(known)) return undefined;
  try {
    const me = recordOf(await apiClient.get('/auth/me'), 'user');
    const { profilePicture, avatar, profilePhoto, profileImage, photo } = me ?? {};
    const key = asText(firstOf(profilePicture, avatar, profilePhoto, profileImage, photo));
    return key ? ((await storageService.resolveImageUrl(key)) ?? undefined) : undefined;
  } catch {
    return undefined;
  }
}
