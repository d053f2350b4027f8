/** What counts as an e-mail address; anything else that somebody signs in with is a user name. */
export const EMAIL_ADDRESS_SHAPE = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
