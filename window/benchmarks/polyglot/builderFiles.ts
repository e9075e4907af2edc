/** Builds the image in which the exercises' tests run. */

export const POLYGLOT_DOCKERFILE = String.raw`FROM buildpack-deps:jammy

RUN apt-get update \
 && DEBIAN_FRONTEND=noninteractive apt-get install -y software-properties-common cmake libboost-all-dev \
 && add-apt-repository -y ppa:deadsnakes/ppa \
 && apt-get update \
 && DEBIAN_FRONTEND=noninteractive apt-get install -y python3.11 python3.11-venv python3.11-dev python3-pip \
      ca-certificates-java openjdk-21-jdk libtbb-dev \
 && rm -rf /var/lib/apt/lists/*
RUN update-alternatives --install /usr/bin/python3 python3 /usr/bin/python3.11 1
RUN pip3 install pytest

RUN case "$(uname -m)" in x86_64) arch=amd64 ;; aarch64) arch=arm64 ;; *) exit 1 ;; esac \
 && curl -fsSL -o /tmp/go.tar.gz "https://go.dev/dl/go1.21.5.linux-$arch.tar.gz" \
 && tar -C /usr/local -xzf /tmp/go.tar.gz \
 && rm /tmp/go.tar.gz
ENV PATH="/usr/local/go/bin:$PATH"

ADD https://sh.rustup.rs /tmp/rustup.sh
RUN chmod +x /tmp/rustup.sh && /tmp/rustup.sh -y && rm /tmp/rustup.sh
ENV PATH="/root/.cargo/bin:$PATH"

RUN curl -fsSL https://deb.nodesource.com/setup_20.x | bash - \
 && apt-get install -y nodejs \
 && rm -rf /var/lib/apt/lists/* \
 && mkdir /npm-install && cd /npm-install && npm init -y \
 && npm install jest @babel/core@7.25.2 @exercism/babel-preset-javascript@0.2.1 \
      @exercism/eslint-config-javascript@0.6.0 @types/jest@29.5.12 @types/node@20.12.12 \
      babel-jest@29.6.4 core-js@3.37.1 eslint@8.49.0

WORKDIR /workspace
COPY test-scripts/ /test-scripts/
RUN chmod +x /test-scripts/*.sh
ENV PYTHONPATH=/workspace
ENV NODE_PATH=/npm-install/node_modules
`;

/**
 * Puts the bash line first, where the system looks for it, and stops the script at the first
 * failing command, so a failed cmake isn't followed by make. A command that may fail must
 * therefore handle it itself, as the copying of C++ files does with "|| true". For example,
 * "pytest" becomes the bash line, "set -e" and "pytest", each on its own line. The text is
 * inserted as it is, so text with backslashes needs String.raw: in a plain template, the "\b" of
 * the sed pattern would become a backspace, and skipped JavaScript tests would stay skipped.
 */
const script = (lines: string) => `#!/bin/bash\nset -e\n${lines}\n`;

/** The scripts that run the tests. Each is run in an exercise's folder. */
export const POLYGLOT_TEST_SCRIPTS = {
  "python-test.sh": script("pytest"),
  "javascript-test.sh": script(String.raw`[ -e node_modules ] || ln -s /npm-install/node_modules .
[ -e package-lock.json ] || ln -s /npm-install/package-lock.json .
sed -i 's/\bxtest(/test(/g' *.spec.js
npm run test`),
  "cpp-test.sh": script(`if [ -d test ]; then
  echo "Copying test files from test/ subdirectory..."
  for kind in cpp h hpp; do cp test/*.$kind . 2>/dev/null || true; done
fi
mkdir -p build
cd build
cmake -DEXERCISM_RUN_ALL_TESTS=1 -G "Unix Makefiles" ..
make`),
  "rust-test.sh": script("cargo test -- --include-ignored"),
  "go-test.sh": script("go test ./..."),
  "java-test.sh": script("./gradlew test"),
};
