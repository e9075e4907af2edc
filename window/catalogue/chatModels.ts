export { isChatModel } from "../../contract";
