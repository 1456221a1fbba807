export { NoAnswer } from '../../shell/main/network/no-answer';
