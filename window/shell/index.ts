export { startWindow } from "./start/startWindow";
