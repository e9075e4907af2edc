export { isChatModel } from "../../../contract";
