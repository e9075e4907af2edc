import "./bridge/publish";
import { startWindow } from "./shell";

startWindow();
