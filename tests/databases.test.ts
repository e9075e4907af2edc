/*
 * Reads table definitions through Vantre from real PostgreSQL and MariaDB servers, and tries two
 * fake servers that misbehave. Both groups share the server variable: each group's beforeAll
 * starts its own and assigns it, and read takes the port from it at the time of the call. A
 * successful read also leaves the connection that db:query and db:insert then use, so the order of
 * calls within a test matters.
 */
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { type AddressInfo, createServer, type Socket } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it, onTestFinished } from "vitest";
import { type DatabaseServer, postgresProgram, startMariaDb, startPostgres } from "./support/databaseServers";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

/**
 * Holds characters that mean something in a URL. The read helper encodes them, so @ becomes %40
 * and # becomes %23.
 */
const PASSWORD = "p@ss%/word#";
let testbed: Testbed;
let server: DatabaseServer;

beforeAll(async () => {
  testbed = await openTestbed({ opensProject: true });
  await addPracticeModel(testbed.client);
});
afterAll(() => testbed.close());

/**
 * The # in the account name goes into the URL as it is, so Vantre has to accept an address that a
 * standard URL parser would cut off there.
 */
const read = (kind: "postgres" | "mysql", end: string, password = PASSWORD) =>
  testbed.client.request(
    "get-database-structure",
    kind,
    `${kind}://a#b:${encodeURIComponent(password)}@127.0.0.1:${server.port}${end}`,
  );

async function expectRefusals(kind: "postgres" | "mysql", database: string): Promise<void> {
  expect((await read(kind, `/${database}?sslmode=disable`, "wrong")).error).toMatch(
    /denied|authentication failed/,
  );
  // These servers can't encrypt.
  expect((await read(kind, `/${database}?sslmode=require`)).error).toMatch(/SSL|secure/);
}

async function expectEncryption(kind: "postgres" | "mysql", secure: DatabaseServer, account: string) {
  // Registered before the first statement, so the server stops even when that fails.
  onTestFinished(secure.stop);
  await secure.sql(account);
  const url = `${kind}://safe:x@127.0.0.1:${secure.port}?sslmode=require`;
  expect(await testbed.client.request("get-database-structure", kind, url)).toEqual({
    database_name: "",
    structure: {},
  });
}

it("gives up on a server that never answers, and outlives one that hangs up", async () => {
  // The first keeps the socket open in silence, and its empty handler keeps a connection error
  // from being thrown as an unhandled event. The second hangs up at once.
  const manners = [(socket: Socket) => socket.on("error", () => {}), (socket: Socket) => socket.destroy()];
  // Two listeners times two kinds make four attempts. They all run at the same time, so the waits
  // for the silent listener overlap.
  const attempts = manners.map(async (manner) => {
    const listener = createServer(manner).listen(0, "127.0.0.1");
    await once(listener, "listening");
    const address = `127.0.0.1:${(listener.address() as AddressInfo).port}`;
    const ask = (kind: "postgres" | "mysql") =>
      testbed.client.request("get-database-structure", kind, `${kind}://a:b@${address}?sslmode=disable`);
    return Promise.all([ask("postgres"), ask("mysql")]).finally(() => listener.close());
  });
  for (const answer of (await Promise.all(attempts)).flat())
    expect(answer).toEqual({ error: expect.stringMatching(/\w/) });
});

describe("PostgreSQL", () => {
  if (needsProgram(postgresProgram("postgres"), "postgresql"))
    beforeAll(async () => {
      server = await startPostgres();
      await server.sql(`create user "a#b" password '${PASSWORD}'; create schema shop;
        create table users (id int generated always as identity primary key, created_at date not null default now());
        create table shop."Orders" (buyer int references users) partition by hash (buyer);
        create table part partition of shop."Orders" for values with (modulus 1, remainder 0);`);
      // Vitest runs a function returned from beforeAll as the teardown of the group.
      return server.stop;
    });

  it("writes each table's text, and says why it can't", async () => {
    // Has to come before the first successful read, after which a database is connected.
    await expect(testbed.client.request("db:exec", "select 1")).rejects.toThrow("No database is connected.");
    // Tables of the public schema go by their bare name, others get the schema in front. The
    // partition called part must be left out, since toEqual allows no further key.
    expect((await read("postgres", "/postgres?sslmode=disable")).structure).toEqual({
      users:
        "CREATE TABLE users (\n  id integer GENERATED ALWAYS AS IDENTITY NOT NULL,\n  created_at date DEFAULT now() NOT NULL,\n  CONSTRAINT users_pkey PRIMARY KEY (id)\n);",
      "shop.Orders":
        'CREATE TABLE shop."Orders" (\n  buyer integer,\n  CONSTRAINT "Orders_buyer_fkey" FOREIGN KEY (buyer) REFERENCES users(id)\n);',
    });
    await expectRefusals("postgres", "postgres");
    // Comes after two refusals, so a failed attempt must leave the earlier connection usable. The
    // quote travels as a bound value and needs no escaping.
    expect(await testbed.client.request("db:query", "select $1::text as a", ["'"])).toEqual([{ a: "'" }]);
  });

  it("encrypts with a server that signed its own certificate", async () => {
    // The URL names no database, and PostgreSQL then takes the one named like the account. The
    // rename provides a database called safe.
    await expectEncryption(
      "postgres",
      await startPostgres(true),
      "create user safe password 'x'; alter database template1 rename to safe",
    );
    // The server itself reports on the connection that asks, so this proves the encryption and not
    // just that the login worked.
    expect(
      await testbed.client.request(
        "db:query",
        "select ssl from pg_stat_ssl where pid = pg_backend_pid()",
        [],
      ),
    ).toEqual([{ ssl: true }]);
  });

  it("hands ticked tables to the model, and remembers the password only in the vault", async () => {
    const browser = await launchBrowser();
    onTestFinished(() => browser.close());
    const page = await openWindow(browser, testbed.vantre.address);
    const message = page.getByRole("textbox", { name: "Message", exact: true });
    const rail = page.getByTestId("side-panel-button-database");
    await message.click();
    expect(await rail.count()).toBe(0);
    await page.getByText("Agentic", { exact: true }).click();
    await rail.click();
    const fields = {
      Username: "a#b",
      Password: PASSWORD,
      Host: "127.0.0.1",
      Port: `${server.port}`,
      Database: "postgres",
    };
    for (const [label, value] of Object.entries(fields)) await page.getByLabel(`${label}:`).fill(value);
    await page.getByLabel("SSL:").selectOption("disable");
    await page.getByRole("button", { name: "Connect", exact: true }).click();
    await page.getByRole("checkbox", { name: "users" }).check();
    await page.getByRole("button", { name: "users" }).click();
    await page.getByText("created_at").waitFor();
    await message.fill("What is stored?");
    await message.press("Enter");
    // The table's text reaches the model in the system prompt. The poll joins the prompts of all
    // requests so far, so it doesn't matter which one carries it.
    await expect
      .poll(() => testbed.provider.requests.map(({ system }) => system).join())
      .toContain("CREATE TABLE users");

    await page.reload();
    await rail.click();
    await expect.poll(() => page.getByLabel("Password:").inputValue()).toBe(PASSWORD);
    // The field was filled again after the reload, so the password is kept somewhere. These are
    // two places where it mustn't be. A log that can't be read counts as empty.
    const log = await readFile(join(testbed.dataDir, "logs", "vantre.log"), "utf8").catch(() => "");
    expect(log + (await page.evaluate(() => JSON.stringify(localStorage)))).not.toContain("word#");
    await expect(testbed.client.request("db:get-secrets", testbed.dataDir)).rejects.toThrow("project");
  });
});

describe("MariaDB", () => {
  if (needsProgram("mariadbd", "mariadb-server"))
    beforeAll(async () => {
      server = await startMariaDb();
      await server.sql(`create database shop; create table shop.\`a.b\` (id int auto_increment primary key);
        create view shop.v as select 1; create user 'a#b' identified by '${PASSWORD}'; grant all on shop.* to 'a#b'`);
      return server.stop;
    });

  // The account is created with require ssl, so MariaDB refuses it a plain connection and the
  // login alone proves the encryption.
  it("encrypts with a server that signed its own certificate", async () =>
    expectEncryption("mysql", await startMariaDb(true), "create user safe identified by 'x' require ssl"));

  it("reads the tables of one database or of all, and says why it can't", async () => {
    const table = expect.stringContaining("CREATE TABLE `a.b`");
    // Without a database in the URL, names get the database in front: a.b in shop becomes
    // shop.a.b. The view v may appear in neither answer.
    expect((await read("mysql", "?sslmode=disable")).structure).toEqual({ "shop.a.b": table });
    expect(await read("mysql", "/shop?sslmode=disable")).toEqual({
      database_name: "shop",
      structure: { "a.b": table },
    });
    await expectRefusals("mysql", "shop");
    // The table name carries no database, so this relies on the successful read of shop just
    // before.
    expect(await testbed.client.request("db:insert", "insert into `a.b` values (?)", [7])).toEqual({
      changedRows: 1,
      insertId: 7,
    });
  });
});
