export { EMAIL_ADDRESS_SHAPE } from '#core/session/authCalls';
