/*
 * Starts the support chat as soon as this module is evaluated.
 */
import { startSupportChat } from './SupportChatFrame';

startSupportChat();
